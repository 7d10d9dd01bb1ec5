#include "Scene/RenderCommon/SceneToRenderGraph.h"

#include <gmock/gmock.h>

#include <map>

#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/BehindTarget.h"
#include "Scene/RenderCommon/SceneTree.h"
#include "Scene/RenderGraph/ClearPass.h"
#include "Scene/RenderGraph/CopyPass.h"
#include "Scene/RenderGraph/DrawPass.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneNode.h"
#include "Scene/ScenePostProcess.h"
#include "Scene/ShownTarget.h"
#include "Scene/TargetNames.h"
#include "Utils/Testing.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;

std::shared_ptr<SceneMesh> Mesh(const std::string& material, std::vector<std::string> textures = {}) {
  auto mesh = std::make_shared<SceneMesh>(MeshUpdate::Static);
  mesh->submeshes->emplace_back();
  SceneMaterial described;
  described.name = material;
  described.textures = std::move(textures);
  described.shader = std::make_shared<SceneShader>();
  mesh->AddMaterial(std::move(described));
  return mesh;
}

// A scene of named layers, and its graph as lines such as "draw sky a.png > _rt_default clear".
class SceneToRenderGraphTest : public ::testing::Test {
 protected:
  SceneToRenderGraphTest() {
    scene.sceneGraph = std::make_shared<SceneNode>("root");
    scene.renderTargets["_rt_default"].width = 1920;
    auto camera = std::make_shared<SceneCamera>();
    scene.mainCamera = camera.get();
    scene.cameras["global"] = camera;
  }

  std::shared_ptr<SceneNode> add(const std::string& name, int id, std::vector<std::string> textures = {},
                                 SceneNode* parent = nullptr) {
    auto node = std::make_shared<SceneNode>(name);
    node->id = id;
    node->AddMesh(Mesh(name, std::move(textures)));
    (parent ? parent : scene.sceneGraph.get())->AppendChild(node);
    return node;
  }

  // Gives the layer one effect of a single pass, "<name> effect".
  SceneImageEffect& addEffect(SceneNode& node, std::vector<std::string> textures = {"a"}) {
    const std::string first = "_rt_" + node.name + "_a", second = "_rt_" + node.name + "_b";
    scene.renderTargets[first].clearOnFirstUse = scene.renderTargets[second].clearOnFirstUse = true;
    auto layer = std::make_shared<SceneImageEffectLayer>(first, second);
    std::ranges::replace(textures, "a", first);
    layer->FinalMesh().submeshes->emplace_back();
    auto effect = std::make_shared<SceneImageEffect>();
    auto pass = std::make_shared<SceneNode>();
    pass->AddMesh(Mesh(node.name + " effect", std::move(textures)));
    effect->passes.push_back({"_rt_default", pass, false, "", {}});
    layer->AddEffect(effect);
    auto camera = std::make_shared<SceneCamera>();
    camera->effectLayer = layer;
    node.SetCamera(node.name + " camera");
    scene.cameras[node.camera] = camera;
    return *effect;
  }

  // One effect, which its children go through as well.
  std::shared_ptr<SceneNode> addComposition(const std::string& name, int id, SceneNode* parent = nullptr) {
    const auto node = add(name, id, {}, parent);
    addEffect(*node);
    SceneCamera& camera = *scene.cameras[node->camera];
    camera.compositeCamera = true;
    camera.AttatchNode(node);
    return node;
  }

  std::vector<std::string> passes() {
    graph = sceneToRenderGraph(scene);
    std::vector<std::string> lines;
    for (const std::size_t id : graph->topologicalOrder()) {
      rg::Pass* pass = graph->getPass(id);
      if (const auto* draw = dynamic_cast<rg::DrawPass*>(pass)) {
        std::string line = "draw " + std::string(graph->getPassNode(id)->name);
        for (const auto& texture : draw->desc.textures) line += " " + (texture.empty() ? "-" : texture);
        line += " > " + draw->desc.target;
        if (draw->desc.clearsTarget) line += " clear";
        if (draw->desc.loadsTarget) line += " load";
        lines.push_back(line);
      } else if (const auto* copy = dynamic_cast<rg::CopyPass*>(pass)) {
        lines.push_back("copy " + copy->desc.source + " > " + copy->desc.destination);
      } else if (const auto* clear = dynamic_cast<rg::ClearPass*>(pass)) {
        lines.push_back("clear " + clear->desc.target);
      }
    }
    return lines;
  }

  Scene scene;
  std::unique_ptr<rg::RenderGraph> graph;
};

TEST_F(SceneToRenderGraphTest, LayersCoverEachOtherInTheOrderOfTheTree) {
  const auto back = add("back", 1, {"a.png", ""});
  add("above", 2, {}, back.get());
  add("front", 3, {"b.png"});
  EXPECT_THAT(passes(), ElementsAre("draw back a.png - > _rt_default clear", "draw above > _rt_default load",
                                    "draw front b.png > _rt_default load"));
}

TEST_F(SceneToRenderGraphTest, HiddenLayersAreLeftOutUnlessOthersNeedTheirPicture) {
  const auto hidden = add("hidden", 1);
  hidden->visible = false;
  const auto inside = add("inside", 2, {}, hidden.get());
  add("shown", 3);
  EXPECT_THAT(passes(), ElementsAre("draw shown > _rt_default clear"));
  ASSERT_EQ(scene.omittedNodes.size(), 1u);
  EXPECT_EQ(scene.omittedNodes[0].lock(), hidden);

  scene.compositeLayers.insert(2);
  EXPECT_THAT(passes(), ElementsAre("draw inside > _rt_imageLayerComposite_2 clear", "draw hidden > _rt_default clear",
                                    "draw shown > _rt_default load"));
  ASSERT_EQ(scene.omittedNodes.size(), 2u) << "the group, and the layer in it that is drawn for others alone";
  EXPECT_EQ(scene.omittedNodes[1].lock(), inside);
}

TEST_F(SceneToRenderGraphTest, EffectsReadTheLayersCardAndFinishItInTheOutput) {
  const auto lake = add("lake", 1, {"lake.png"});
  SceneImageEffect& effect = addEffect(*lake, {"a", "_rt_history"});
  effect.commands.push_back({"_rt_history", "_rt_default", 1});
  effect.commands.push_back({"_rt_history", "_rt_history", 1});
  scene.renderTargets["_rt_history"].clearOnFirstUse = true;
  EXPECT_THAT(passes(), ElementsAre("draw lake lake.png > _rt_lake_a clear",
                                    "draw lake effect _rt_lake_a _rt_history > _rt_default clear",
                                    "copy _rt_default > _rt_history"));
  // Last frame's picture is read before it is replaced.
  EXPECT_TRUE(scene.renderTargets["_rt_history"].persistent);
  EXPECT_FALSE(scene.renderTargets["_rt_history"].clearOnFirstUse);
}

TEST_F(SceneToRenderGraphTest, AnEffectThatIsNotInForceIsNotDrawn) {
  const auto lake = add("lake", 1);
  addEffect(*lake);
  auto fallback = std::make_shared<SceneImageEffect>();
  fallback->fallback = true;
  auto pass = std::make_shared<SceneNode>();
  pass->AddMesh(Mesh("fallback"));
  fallback->passes.push_back({"_rt_default", pass, false, "", {}});
  scene.cameras[lake->camera]->effectLayer->AddEffect(fallback);
  EXPECT_THAT(passes(), ElementsAre("draw lake > _rt_lake_a clear", "draw lake effect _rt_lake_a > _rt_default clear"));
}

TEST_F(SceneToRenderGraphTest, AMaterialThatCouldNotBeLoadedDrawsNothing) {
  const auto broken = add("broken", 1);
  broken->mesh->materials[0] = std::make_shared<SceneMaterial>();
  SceneMesh::Submesh& mask = broken->mesh->submeshes->emplace_back();
  mask.maskPass = true;
  mask.target = "_rt_mask";
  add("fine", 2);
  EXPECT_THAT(passes(), ElementsAre("draw fine > _rt_default clear"));
}

TEST_F(SceneToRenderGraphTest, ADrawThatReadsItsTargetReadsACopy) {
  add("sky", 1);
  add("glass", 2, {"_rt_default"});
  const auto expected = ElementsAre("draw sky > _rt_default clear", "copy _rt_default > _rt_default_snapshot_0",
                                    "draw glass _rt_default_snapshot_0 > _rt_default load");
  EXPECT_THAT(passes(), expected);
  // The renderer declares the copy as a target of the scene; building again must not need another one.
  scene.renderTargets["_rt_default_snapshot_0"].width = 8;
  EXPECT_THAT(passes(), expected);
  EXPECT_FALSE(scene.renderTargets.contains("_rt_default_snapshot_0"));
}

TEST_F(SceneToRenderGraphTest, LinksReadAnotherLayersPicture) {
  add("source", 3, {"a.png"});
  add("mirror", 5, {"_rt_link_3", "_rt_link_3"});
  EXPECT_THAT(passes(), ElementsAre("draw source a.png > _rt_default clear", "copy _rt_default > _rt_link_3",
                                    "draw mirror _rt_link_3 _rt_link_3 > _rt_default load"));
}

TEST_F(SceneToRenderGraphTest, ALayerLinkedToItselfReadsTheLastFrame) {
  add("trail", 3, {"_rt_link_3"});
  EXPECT_THAT(passes(), ElementsAre("draw trail _rt_link_3 > _rt_default clear", "copy _rt_default > _rt_link_3"));
  EXPECT_TRUE(scene.renderTargets.at("_rt_link_3").persistent);
}

TEST_F(SceneToRenderGraphTest, ALinkToNothingIsReportedOnce) {
  zadaradud::testing::LogCapture log;
  add("mirror", 5, {"_rt_link_9", "_rt_link_9", "_rt_link_"});
  EXPECT_THAT(passes(), ElementsAre("draw mirror - - - > _rt_default clear"));
  EXPECT_EQ(log.Take().size(), 2u);
}

TEST_F(SceneToRenderGraphTest, CompositesAreReadWithoutACopy) {
  scene.compositeLayers.insert(3);
  add("source", 3);
  add("mirror", 5, {"_rt_link_3"});
  EXPECT_THAT(passes(), ElementsAre("draw source > _rt_imageLayerComposite_3 clear", "draw source > _rt_default clear",
                                    "draw mirror _rt_imageLayerComposite_3 > _rt_default load"));
}

// Only parts that lie over each other must blend; the soft edges of all others would darken.
TEST_F(SceneToRenderGraphTest, APictureOfOnePartIsCopiedIntoItsComposite) {
  scene.compositeLayers.insert(3);
  const auto source = add("source", 3);
  using Blends = std::map<std::string, bool>;  // by target
  const auto drawn = [&] {
    graph = sceneToRenderGraph(scene);
    Blends blends;
    for (const std::size_t id : graph->topologicalOrder())
      if (const auto* draw = dynamic_cast<rg::DrawPass*>(graph->getPass(id)))
        blends[draw->desc.target] = !draw->desc.blendOverride;
    return blends;
  };
  EXPECT_EQ(drawn(), (Blends{{"_rt_imageLayerComposite_3", false}, {"_rt_default", true}}));
  source->mesh->submeshes->emplace_back();
  EXPECT_EQ(drawn(), (Blends{{"_rt_imageLayerComposite_3", true}, {"_rt_default", true}}));
}

TEST_F(SceneToRenderGraphTest, WhatIsInAHiddenCompositionIsDrawnForOthers) {
  const auto water = addComposition("water", 1);
  add("mist", 2, {}, water.get());
  add("hidden", 3, {}, water.get())->visible = false;
  water->visible = false;
  scene.compositeLayers.insert(1);
  EXPECT_THAT(passes(), ElementsAre("draw water > _rt_water_a clear", "draw mist > _rt_water_a load",
                                    "draw water effect _rt_water_a > _rt_imageLayerComposite_1 clear"));
}

TEST_F(SceneToRenderGraphTest, ACompositionWithinAnotherShowsWhatThatHolds) {
  const auto water = addComposition("water", 1);
  const auto lens = addComposition("lens", 2, water.get());
  lens->mesh->materials[0]->textures = {std::string(kBehindTarget)};
  lens->mesh->materials[0]->name = kBehindShader;
  EXPECT_THAT(passes(),
              ElementsAre("draw water > _rt_water_a clear", "draw composelayer _rt_water_a > _rt_lens_a clear",
                          "draw lens effect _rt_lens_a > _rt_water_a load",
                          "draw water effect _rt_water_a > _rt_default clear"));
  // Through one that begins with nothing, the screen is seen.
  water->suppressOwnDraw = true;
  EXPECT_THAT(passes(), ElementsAre("clear _rt_water_a", "draw composelayer _rt_default > _rt_lens_a clear",
                                    "draw composelayer _rt_water_a > _rt_lens_a load",
                                    "draw lens effect _rt_lens_a > _rt_water_a clear",
                                    "draw water effect _rt_water_a > _rt_default clear"));
}

TEST_F(SceneToRenderGraphTest, WhatWasBlendedOverNothingIsDividedByItsOpacity) {
  auto camera = std::make_shared<SceneCamera>();
  auto node = std::make_shared<SceneNode>("divider");
  node->AddMesh(Mesh("divide"));
  camera->AttatchNode(node);
  scene.cameras["divider"] = camera;

  const auto water = addComposition("water", 1);
  water->suppressOwnDraw = true;
  add("mist", 2, {}, water.get());
  EXPECT_THAT(passes(), ElementsAre("clear _rt_water_b", "draw mist > _rt_water_b clear", "clear _rt_water_a",
                                    "draw divide by opacity _rt_water_b > _rt_water_a clear",
                                    "draw water effect _rt_water_a > _rt_default clear"));

  scene.compositeLayers.insert(3);
  const auto text = add("text", 3);
  text->mesh->submeshes->emplace_back();
  water->visible = false;
  const std::string picture = "_rt_imageLayerComposite_3", parts = picture + "_parts";
  EXPECT_THAT(passes(),
              ElementsAre("clear " + parts, "draw text > " + parts + " clear", "draw text > " + parts + " load",
                          "draw text > _rt_default clear", "draw text > _rt_default load", "clear " + picture,
                          "draw divide by opacity " + parts + " > " + picture + " clear"));
}

// What a layer shows of its background must not be seen a second time, unchanged, through its half transparent
// children.
TEST_F(SceneToRenderGraphTest, ChildrenOfALayerThatCopiesItsBackgroundLeaveItOpaque) {
  const auto water = addComposition("water", 1);
  add("mist", 2, {}, water.get());
  const auto ruleOfMist = [&] {
    graph = sceneToRenderGraph(scene);
    for (const std::size_t id : graph->topologicalOrder())
      if (const auto* draw = dynamic_cast<rg::DrawPass*>(graph->getPass(id)))
        if (draw->desc.node->name == "mist" && draw->desc.target == "_rt_water_a") return draw->desc.alphaBlendRule;
    return AlphaBlendRule::Blend;
  };
  EXPECT_EQ(ruleOfMist(), AlphaBlendRule::Accumulate);
  water->noCopyBackground = true;
  EXPECT_EQ(ruleOfMist(), AlphaBlendRule::Maximum);
}

TEST_F(SceneToRenderGraphTest, TranslucentLayersAreDrawnFromTheFarthestToTheNearest) {
  scene.transparentSorting = true;
  for (const auto& [name, z] : {std::pair("near", 1.0f), {"far", -5.0f}, {"middle", -1.0f}}) {
    const auto node = add(name, 1 + static_cast<int>(scene.sceneGraph->Children().size()));
    node->SetTranslate({0, 0, z});
    node->drawFlags.sortClass = 1;
  }
  add("overlay", 9)->drawFlags.sortClass = 2;
  add("opaque", 10);
  EXPECT_THAT(passes(), ElementsAre("draw opaque > _rt_default clear", "draw far > _rt_default load",
                                    "draw middle > _rt_default load", "draw near > _rt_default load",
                                    "draw overlay > _rt_default load"));
}

TEST_F(SceneToRenderGraphTest, PostProcessingFollowsTheLayers) {
  add("sky", 1);
  scene.renderTargets["_rt_bloom"];
  auto bloom = std::make_shared<ScenePostProcess>();
  auto blur = std::make_shared<SceneNode>(), combine = std::make_shared<SceneNode>();
  blur->AddMesh(Mesh("blur", {"_rt_default"}));
  combine->AddMesh(Mesh("combine", {"_rt_bloom"}));
  bloom->steps = {ScenePostProcessPass{blur, "_rt_bloom"}, ScenePostProcessPass{combine, "_rt_default"}};
  scene.postProcess.push_back(bloom);
  EXPECT_THAT(passes(), ElementsAre("draw sky > _rt_default clear", "draw blur _rt_default > _rt_bloom",
                                    "draw combine _rt_bloom > _rt_default load"));

  // The next frame goes on from what the layers drew, and not from their glow.
  scene.clearEnabled = false;
  EXPECT_THAT(passes(), ElementsAre("draw sky > _rt_default load", "draw blur _rt_default > _rt_bloom",
                                    "copy _rt_default > _rt_shown", "draw combine _rt_bloom > _rt_shown load"));
  EXPECT_EQ(ShownTargetOf(scene), "_rt_shown");
  bloom->steps.back() = ScenePostProcessCopy{"_rt_bloom", "_rt_default"};
  EXPECT_THAT(passes(), ElementsAre("draw sky > _rt_default load", "draw blur _rt_default > _rt_bloom",
                                    "copy _rt_bloom > _rt_shown"));
  scene.clearEnabled = true;
  passes();
  EXPECT_EQ(ShownTargetOf(scene), "_rt_default");
}

TEST_F(SceneToRenderGraphTest, ChainsOfParentsMayBeVeryLong) {
  SceneNode* parent = scene.sceneGraph.get();
  for (int i = 0; i < 100'000; ++i) {
    auto node = std::make_shared<SceneNode>();
    parent->AppendChild(node);
    parent = node.get();
  }
  add("deepest", 1, {}, parent);
  EXPECT_THAT(passes(), ElementsAre("draw deepest > _rt_default clear"));
  EXPECT_TRUE(SubtreeHasMesh(*scene.sceneGraph));
}

}  // namespace
}  // namespace zadaradud
