#include "Scene/MetalRender/Targets/SceneTargets.h"

#include <gmock/gmock.h>

#include "Platform/Gpu/TestValidation.h"
#include "Scene/MetalRender/TestScene.h"

namespace zadaradud::metal {
namespace {

using testing::TestScene;

class SceneTargetsTest : public ::testing::Test {
 protected:
  SceneTargetsTest() {
    gpu.device = gpu::systemDevice();
    gpu.queue = gpu.device->makeQueue();
  }

  // What a compilation does with the targets.
  std::string compile(std::vector<ScenePassDescription> passes, const render::CopyAliases& aliases = {}) {
    graph.passes = std::move(passes);
    std::string error;
    targets.selectSampleCounts(scene.scene, graph.passes);
    if (targets.allocate(scene.scene, graph.passes, aliases, error) && targets.allocateDepth(graph.passes, error) &&
        targets.clearNew(scene.scene, error))
      targets.bindPasses(scene.scene, graph);
    return error;
  }

  void rebuild(std::vector<ScenePassDescription> passes) {
    targets.holdForRebuild();
    targets.release();
    EXPECT_EQ(compile(std::move(passes)), "");
    targets.releaseHeld();
  }

  static ScenePassDescription draw(std::string target, std::vector<std::string> textures = {}) {
    ScenePassDescription pass;
    pass.kind = MetalPassKind::Draw;
    pass.target = std::move(target);
    pass.textures = std::move(textures);
    return pass;
  }

  void fill(std::string_view name, std::uint8_t value) {
    const std::vector<std::uint8_t> bytes(64, value);
    targets.texture(name)->write({.width = 4, .height = 4}, 0, bytes.data(), 16, 0);
  }
  int firstByte(std::string_view name, std::uint32_t level = 0) const {
    std::array<std::uint8_t, 4> pixel{};
    EXPECT_TRUE(targets.texture(name)->read({.width = 1, .height = 1}, level, pixel.data(), 4, 0));
    return pixel[0];
  }

  GpuContext gpu;
  TestScene scene{4, 4};
  CompiledGraph graph;
  SceneTargets targets{gpu};
};

TEST(SceneSampleCount, IsTheBestThatIsOfferedAndAskedFor) {
  const struct {
    std::uint32_t requested, supported, selected;
  } cases[] = {{8, 1 | 4, 4}, {3, 1 | 2 | 4, 2}, {8, 1, 1}, {4, 1 | 2 | 4 | 8, 4}, {0, 15, 1}, {64, 15, 8}};
  for (const auto& c : cases) EXPECT_EQ(SelectSceneSampleCount(c.requested, c.supported), c.selected) << c.requested;
}

TEST_F(SceneTargetsTest, StartWithTheirClearColour) {
  SceneRenderTarget& white = scene.addTarget("_rt_a", 4, 4);
  white.clearColor = {1, 1, 1, 1};
  white.mipLevels = 3;
  ASSERT_EQ(compile({draw("_rt_a"), draw("_rt_default")}), "");
  for (const std::uint32_t level : {0u, 1u, 2u}) EXPECT_EQ(firstByte("_rt_a", level), 255) << level;
  EXPECT_EQ(firstByte("_rt_default"), 0);
  EXPECT_EQ(targets.output(), targets.texture("_rt_default"));
}

TEST_F(SceneTargetsTest, OnlyPersistentContentOutlivesARebuild) {
  scene.addTarget("_rt_history", 4, 4).persistent = true;
  scene.addTarget("_rt_scratch", 4, 4);
  scene.addTarget("_rt_imageLayerComposite_7", 4, 4);
  const std::vector passes{draw("_rt_history"), draw("_rt_scratch"), draw("_rt_imageLayerComposite_7"),
                           draw("_rt_default")};
  ASSERT_EQ(compile(passes), "");
  fill("_rt_history", 9);
  fill("_rt_scratch", 9);
  fill("_rt_imageLayerComposite_7", 7);
  rebuild(passes);
  EXPECT_EQ(firstByte("_rt_history"), 9);
  EXPECT_EQ(firstByte("_rt_scratch"), 0);
  EXPECT_EQ(firstByte("_rt_imageLayerComposite_7"), 7);

  // A link to a layer goes on with that layer's picture.
  scene.addTarget("_rt_link_7", 4, 4).persistent = true;
  rebuild({draw("_rt_link_7"), draw("_rt_default")});
  EXPECT_EQ(firstByte("_rt_link_7"), 7);

  scene.addTarget("_rt_link_7", 5, 4).persistent = true;
  rebuild({draw("_rt_link_7"), draw("_rt_default")});
  EXPECT_EQ(firstByte("_rt_link_7"), 0) << "another size is another texture";
}

TEST_F(SceneTargetsTest, WhatWasNeverClearedIsNotKept) {
  scene.addTarget("_rt_history", 4, 4).persistent = true;
  const std::vector passes{draw("_rt_history"), draw("_rt_default")};
  ASSERT_EQ(compile(passes), "");
  fill("_rt_history", 9);
  targets.clearNewInNextFrame(scene.scene);
  rebuild(passes);
  EXPECT_EQ(firstByte("_rt_history"), 0);
}

TEST_F(SceneTargetsTest, AnAliasSharesItsSourcesTexture) {
  scene.addTarget("_rt_a", 4, 4);
  scene.addTarget("_rt_b", 4, 4);
  ASSERT_EQ(compile({draw("_rt_a"), draw("_rt_default", {"_rt_b"})}, {{"_rt_b", "_rt_a"}}), "");
  EXPECT_EQ(targets.texture("_rt_b"), targets.texture("_rt_a"));
}

TEST_F(SceneTargetsTest, SaysWhatCannotBeMade) {
  scene.addTarget("_rt_a", 4, 4).format = TextureFormat::Bc7;
  EXPECT_EQ(compile({draw("_rt_a")}), "a render target could not be allocated");
  gpu::failNext(gpu::Fail::Texture);
  EXPECT_EQ(compile({draw("_rt_default")}), "a render target could not be allocated");
  gpu::failNext(gpu::Fail::CommandBuffer);
  EXPECT_EQ(compile({draw("_rt_default")}), "a Metal command buffer could not be created");
  gpu::failNext(gpu::Fail::Encoder);
  EXPECT_EQ(compile({draw("_rt_default")}), "a render target could not be cleared");
  EXPECT_EQ(compile({draw("_rt_default")}), "");

  ScenePassDescription nowhere = draw("_rt_nowhere");
  nowhere.depthTest = true;
  EXPECT_EQ(compile({nowhere}), "a depth-tested pass targets an image that does not exist");
  scene.scene.renderTargets.clear();
  EXPECT_EQ(compile({draw("_rt_default")}), "the scene has no output image");
}

// Depth and samples are stored only as long as a later pass goes on with them.
TEST_F(SceneTargetsTest, PlansWhatAttachmentsAreWorthLater) {
  if (!gpu.device->supportsSamples(4)) GTEST_SKIP() << "one sample only";
  scene.scene.renderTargets["_rt_default"].sampleCount = 4;
  ScenePassDescription first = draw("_rt_default");
  first.sampleCount = 4;
  first.depthTest = true;
  first.loadAction = gpu::Load::Clear;
  ScenePassDescription last = first;
  last.loadAction = gpu::Load::Load;
  graph.prepared.resize(3);
  graph.prepared[0].depthTest = graph.prepared[2].depthTest = true;
  scene.addTarget("_rt_between", 4, 4);
  ASSERT_EQ(compile({first, draw("_rt_between"), last}), "");
  EXPECT_EQ(scene.scene.msaa, 4u);

  const gpu::Texture* const depth = targets.attachments(0).depth.get();
  const gpu::Texture* const colour = targets.multisampled("_rt_default").get();
  ASSERT_TRUE(depth && colour);
  EXPECT_TRUE(targets.stores().depthNeededAfter(depth, 0));
  EXPECT_FALSE(targets.stores().depthNeededAfter(depth, 2));
  EXPECT_TRUE(targets.stores().multisampledNeededAfter(colour, 0));
  EXPECT_FALSE(targets.stores().multisampledNeededAfter(colour, 2));

  first.loadAction = gpu::Load::Load;
  ASSERT_EQ(compile({first, draw("_rt_between"), last}), "");
  EXPECT_TRUE(targets.stores().multisampledNeededAfter(targets.multisampled("_rt_default").get(), 2))
      << "the next frame goes on with it";
}

}  // namespace
}  // namespace zadaradud::metal
