#include "Scene/Parse/Layers/AddLayer.h"

#include <gmock/gmock.h>

#include <nlohmann/json.hpp>

#include "Runtime/Layers/LayerNames.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptSchedule.h"
#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/Layers/LayerTree.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

using nlohmann::json;

struct Build {
  Build() {
    ctx.scene = std::make_shared<Scene>();
    ctx.scene->runtime = std::make_unique<SceneRuntimeContext>(SceneRuntimeBootstrap{});
    ctx.scene->runtime->AttachScene(ctx.scene.get());
  }

  ParseContext ctx;
};

const json kScriptedText = {{"id", 4},
                            {"text", "12:00"},
                            {"origin", {{"value", "1 2 3"}, {"script", "export function update(v) { return v; }"}}}};

TEST(AddLayer, APlaceHasOneScriptAlthoughTheNodeWasMadeFirst) {
  Build build;
  const EntryPlan plan{EntryKind::Text, EntryMode::Build, 4, true, true, "Clock"};
  const ParsedLayer& first = AddLayer(build.ctx, 0, kScriptedText, plan);
  EXPECT_EQ(&AddLayer(build.ctx, 0, kScriptedText, plan), &first);

  // It comes after the scripts of the layer's other settings.
  EXPECT_EQ(build.ctx.scene->runtime->scripts->sceneScriptCount(), 0u);
  for (const auto& work : build.ctx.deferredWork) work();
  EXPECT_EQ(build.ctx.scene->runtime->scripts->sceneScriptCount(), 1u);
}

TEST(AddLayer, ALayerOfARunningSceneIsBoundAtOnce) {
  Build build;
  build.ctx.runtimeBuild = true;
  AddLayer(build.ctx, 0, kScriptedText, {EntryKind::Text, EntryMode::Build, 4, false, false, "Clock"});
  EXPECT_EQ(build.ctx.scene->runtime->scripts->sceneScriptCount(), 1u);
}

TEST(LinkLayers, HangsWhatHasNoSoundParentOnTheRoot) {
  struct Case {
    std::vector<std::pair<int, int>> layers;  // id and parent
    std::vector<int> parents;                 // ids; 0 for the root
  };
  const Case cases[] = {
      {{{1, 2}, {2, 0}}, {2, 0}},
      {{{1, 1}}, {0}},
      {{{-1, 0}, {2, -1}}, {0, 0}},                      // -1 stands for no parent
      {{{5, 0}, {5, 0}, {6, 5}}, {0, 0, 0}},             // two claim to be the parent
      {{{1, 2}, {2, 3}, {3, 1}, {4, 1}}, {0, 0, 0, 1}},  // a circle, and one that leads into it
      {{{4, 1}, {1, 2}, {2, 1}, {7, 4}, {8, 7}}, {1, 0, 0, 4, 7}},
  };
  for (const Case& c : cases) {
    Build build;
    for (const auto& [id, parent] : c.layers)
      AddLayer(build.ctx, build.ctx.layers.size(), {{"id", id}, {"parent", parent}},
               {EntryKind::Plain, EntryMode::NodeOnly, id, false, false, std::to_string(build.ctx.layers.size())});
    LinkLayers(build.ctx);
    std::vector<int> parents;
    for (const ParsedLayer& layer : build.ctx.layers) parents.push_back(layer.node->Parent()->id);
    EXPECT_EQ(parents, c.parents);
  }
}

}  // namespace
}  // namespace zadaradud
