#include "Runtime/Layers/LayerFlags.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

TEST(LayerFlags, AnImageTakesWhatItsSwitchesCanHold) {
  SceneRuntimeContext context({});
  SceneNode node;
  const auto material = std::make_shared<SceneMaterial>();
  context.flags->RegisterImageLayerFlags("layer", &node, {}, {material});
  const struct {
    const char* flag;
    double written;
    std::optional<double> read;
    bool mutated = false;
  } steps[] = {
      {"colorBlendMode", 3.9, 3},
      {"colorBlendMode", -3.9, -3},
      {"colorBlendMode", 1e12, 2147483647},
      {"colorBlendMode", NAN, 2147483647},
      {"brightness", 2, 2},
      {"brightness", INFINITY, 2},
      {"brightness", 1e39, 2},
      {"perspective", 5, 1},
      {"perspective", NAN, 0},
      {"copybackground", 1, 1, true},
      {"copybackground", 2, 1},
      {"copybackground", NAN, 0, true},
      {"unknown", 1, std::nullopt},
  };
  for (const auto& step : steps) {
    SCOPED_TRACE(std::string(step.flag) + " = " + std::to_string(step.written));
    EXPECT_EQ(context.flags->SetNodeLayerFlag("layer", step.flag, step.written), step.read.has_value());
    EXPECT_EQ(context.flags->NodeLayerFlag("layer", step.flag), step.read);
    EXPECT_EQ(context.changes->ConsumeSceneGraphMutationFlag(), step.mutated);
  }
  EXPECT_TRUE(node.noCopyBackground);
  EXPECT_EQ(material->constants["g_Color4"], (ShaderValue{2, 2, 2, 1}));
  EXPECT_FALSE(context.flags->SetNodeLayerFlag("none", "brightness", 1));
}

TEST(LayerFlags, AModelThatBeginsToCastAShadowAsksForIt) {
  Scene scene;
  scene.shadows.enabled = true;
  SceneRuntimeContext context({});
  context.AttachScene(&scene);
  SceneNode node;
  context.nodes->RegisterNode("layer", &node);
  context.flags->RegisterModelFlags("layer", true, false);
  EXPECT_TRUE(context.flags->SetModelFlag("layer", "castshadow", false));
  EXPECT_FALSE(context.changes->ConsumeSceneGraphMutationFlag());
  EXPECT_TRUE(context.flags->SetModelFlag("layer", "castshadow", true));
  EXPECT_TRUE(node.castShadow);
  EXPECT_TRUE(scene.shadows.topologyChanged);
  EXPECT_EQ(context.flags->ModelFlag("layer", "rootmotion"), true);
  EXPECT_FALSE(context.flags->SetModelFlag("layer", "unknown", true));
}

}  // namespace
}  // namespace zadaradud
