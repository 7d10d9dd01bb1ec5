#include "Scene/MetalRender/Passes/PassDescriptions.h"

#include <gmock/gmock.h>

#include "Scene/MetalRender/TestScene.h"
#include "Scene/RenderGraph/ClearPass.h"

namespace zadaradud::metal {
namespace {

using ::testing::ElementsAre;
using testing::TestScene;

// Two layers; the second one draws a copy of what lies behind it.
struct TwoLayers {
  TwoLayers() { scene.scene.clearColor = {0.1f, 0.2f, 0.3f}; }

  void record() {
    scene.draw(back);
    scene.copy("_rt_default", "_rt_behind");
    scene.draw(glass);
  }

  std::string build() {
    std::string error;
    return BuildScenePassDescriptions(scene.scene, scene.graph, passes, error) ? "" : error;
  }

  TestScene scene{64, 48};
  SceneNode& back = scene.addLayer("back", 0, 0, 64, 48);
  SceneNode& glass = scene.addLayer("_rt_behind", 8, 8, 16, 16);
  std::vector<ScenePassDescription> passes;
};

class PassDescriptionsTest : public ::testing::Test, protected TwoLayers {};

TEST_F(PassDescriptionsTest, SayWhatEachStepDoes) {
  record();
  ASSERT_EQ(build(), "");
  ASSERT_EQ(passes.size(), 4u);

  EXPECT_EQ(passes[0].name, "clear scene before its first reader");
  EXPECT_TRUE(passes[0].conditional);
  EXPECT_FALSE(passes[0].enabled) << "the first layer writes before anybody reads";
  EXPECT_EQ(passes[1].loadAction, gpu::Load::Clear);
  EXPECT_EQ(passes[1].clearColor, (Vector4f{0.1f, 0.2f, 0.3f, 1}));
  EXPECT_EQ(passes[1].targetWidth, 64);
  EXPECT_EQ(passes[2].kind, MetalPassKind::Copy);
  EXPECT_EQ(passes[2].sourceHeight, 48);
  EXPECT_TRUE(scene.scene.renderTargets.at("_rt_behind").clearOnFirstUse) << "a copy declares what it writes";
  EXPECT_EQ(passes[3].loadAction, gpu::Load::Load);
  EXPECT_EQ(passes[3].layerNode, &glass);
  EXPECT_THAT(passes[3].textures, ElementsAre("_rt_behind"));
}

TEST_F(PassDescriptionsTest, RefuseSpoiledGraphs) {
  const struct {
    const char* error;
    std::function<void(TwoLayers&)> spoil;
  } cases[] = {
      {"a draw step has no mesh", [](TwoLayers& t) { t.back.mesh = nullptr; }},
      {"a draw step names a submesh that does not exist", [](TwoLayers& t) { t.back.mesh->submeshes->clear(); }},
      {"a draw step has no material", [](TwoLayers& t) { t.back.mesh->materials[0] = nullptr; }},
      {"a draw step targets an image with no size",
       [](TwoLayers& t) { t.scene.scene.renderTargets["_rt_default"].width = 0; }},
      {"a copy step targets an image with no size",
       [](TwoLayers& t) { t.scene.scene.renderTargets["_rt_behind"].width = 0; }},
      {"a copy step reads an image with no size",
       [](TwoLayers& t) {
         t.scene.startGraph();
         t.scene.copy("_rt_nowhere", "_rt_default");
       }},
      {"a clear step has an unexpected shape",
       [](TwoLayers& t) {
         rg::PassNode* const node = t.scene.graph.createPassNode("clear", rg::PassNode::Type::Clear);
         t.scene.graph.attachPayload(node->id, std::make_unique<rg::CopyPass>(rg::CopyPass::Desc{}));
       }},
      {"the render graph contains a step with no pass",
       [](TwoLayers& t) { t.scene.graph.createPassNode("nothing", rg::PassNode::Type::Draw); }},
  };
  for (const auto& c : cases) {
    TwoLayers spoiled;
    spoiled.record();
    c.spoil(spoiled);
    EXPECT_EQ(spoiled.build(), c.error);
  }
}

TEST_F(PassDescriptionsTest, AnEmptySceneHasAColour) {
  ASSERT_EQ(build(), "");
  ASSERT_EQ(passes.size(), 1u);
  EXPECT_EQ(passes[0].loadAction, gpu::Load::Clear);
  scene.scene.clearEnabled = false;
  ASSERT_EQ(build(), "");
  EXPECT_EQ(passes[0].loadAction, gpu::Load::Load);
  scene.scene.renderTargets.clear();
  EXPECT_EQ(build(), "the empty scene has no output target");
}

TEST_F(PassDescriptionsTest, DepthIsWrittenByWhatHidesThings) {
  SceneRenderTarget& output = scene.scene.renderTargets["_rt_default"];
  SceneMaterial& material = *back.mesh->materials[0];
  material.depthTest = material.depthWrite = true;
  scene.draw(back);
  for (const bool hasDepth : {false, true}) {
    for (const BlendMode blend : {BlendMode::Normal, BlendMode::Translucent}) {
      output.hasDepth = hasDepth;
      material.blendMode = blend;
      ASSERT_EQ(build(), "");
      EXPECT_EQ(passes[0].depthTest, hasDepth);
      EXPECT_EQ(passes[0].depthWrite, hasDepth && blend == BlendMode::Normal);
    }
  }
}

// The smaller versions are made before each read, and once for whoever reads them in the next frame.
TEST_F(PassDescriptionsTest, MipmapsFollowTheLastWriter) {
  scene.addTarget("_rt_mips", 64, 64).mipLevels = 4;
  SceneNode& reader = scene.addLayer("_rt_mips", 0, 0, 8, 8);
  scene.draw(back, "_rt_mips");
  scene.draw(back, "_rt_mips");
  scene.draw(reader);
  scene.draw(back, "_rt_mips");
  ASSERT_EQ(build(), "");
  std::vector<bool> made;
  for (const ScenePassDescription& pass : passes) made.push_back(pass.generateMipmaps);
  EXPECT_THAT(made, ElementsAre(false, true, false, true));
}

}  // namespace
}  // namespace zadaradud::metal
