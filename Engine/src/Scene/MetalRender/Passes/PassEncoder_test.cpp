#include "Scene/MetalRender/Passes/PassEncoder.h"

#include <gmock/gmock.h>

#include "Scene/MetalRender/Draws/DrawPreparation.h"
#include "Scene/MetalRender/TestScene.h"

namespace zadaradud::metal {
namespace {

using ::testing::ElementsAre;
using ::testing::FieldsAre;
using testing::TestPicture;
using testing::TestScene;

using Pixel = std::array<std::uint8_t, 4>;
constexpr Pixel kRed{255, 0, 0, 255}, kGreen{0, 255, 0, 255}, kBlue{0, 0, 255, 255}, kNothing{};

class PassEncoderTest : public ::testing::Test {
 protected:
  PassEncoderTest() {
    gpu.device = gpu::systemDevice();
    gpu.queue = gpu.device->makeQueue();
    scene.addTarget("_rt_a", 4, 4);
    scene.addTarget("_rt_small", 2, 2);
    scene.addImage("red", TestPicture::Filled(1, 1, kRed));
    scene.addImage("green", TestPicture::Filled(1, 1, kGreen));
    std::string error;
    EXPECT_TRUE(presentation.build(gpu::Format::BGRA8, error)) << error;
  }

  ScenePassDescription pass(MetalPassKind kind, std::string target, gpu::Load load) {
    ScenePassDescription pass;
    pass.kind = kind;
    pass.target = std::move(target);
    pass.targetWidth = scene.scene.renderTargets.at(pass.target).width;
    pass.targetHeight = scene.scene.renderTargets.at(pass.target).height;
    pass.loadAction = load;
    return pass;
  }
  ScenePassDescription draw(SceneNode& node, std::string target, gpu::Load load = gpu::Load::Load) {
    ScenePassDescription draw = pass(MetalPassKind::Draw, std::move(target), load);
    draw.node = draw.layerNode = &node;
    draw.textures = node.mesh->materials[0]->textures;
    return draw;
  }
  ScenePassDescription copy(std::string source, std::string target) {
    ScenePassDescription copy = pass(MetalPassKind::Copy, std::move(target), gpu::Load::DontCare);
    copy.source = std::move(source);
    return copy;
  }

  void compile(std::vector<ScenePassDescription> passes) {
    graph.passes = std::move(passes);
    graph.prepared.assign(graph.passes.size(), {});
    std::string error;
    targets.selectSampleCounts(scene.scene, graph.passes);
    ASSERT_TRUE(targets.allocate(scene.scene, graph.passes, {}, error)) << error;
    ASSERT_TRUE(targets.allocateDepth(graph.passes, error)) << error;
    ASSERT_TRUE(targets.clearNew(scene.scene, error)) << error;
    for (std::size_t i = 0; i < graph.passes.size(); ++i) {
      if (graph.passes[i].kind != MetalPassKind::Draw) continue;
      ASSERT_TRUE(draws.prepare(scene.scene, graph.passes[i], graph.prepared[i], error)) << error;
    }
    targets.bindPasses(scene.scene, graph);

    // All draws show their picture as it is, on the whole target.
    const std::array<float, 20> uniforms{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 1, 1, 1, 1};
    for (auto& buffer : graph.uniforms) buffer = gpu.device->makeBuffer(sizeof uniforms, uniforms.data());
  }

  // The render passes of a frame: how each began, and its draws.
  std::vector<std::pair<gpu::Load, std::uint32_t>> encode() {
    const auto commands = gpu.queue->commandBuffer();
    error.clear();
    FrameWork work;
    shortcuts.beginFrame(0, work);
    if (!passes.encode(*commands, scene.scene, 0, work, error)) return {};
    std::vector<std::pair<gpu::Load, std::uint32_t>> trace;
    for (const gpu::PassRecord& record : commands->trace()) trace.emplace_back(record.load, record.draws);
    commands->commit();
    return trace;
  }

  Pixel shown(std::string_view target, std::uint32_t x = 0) const {
    Pixel pixel{};
    EXPECT_TRUE(targets.texture(target)->read({.x = x, .width = 1, .height = 1}, 0, pixel.data(), 4, 0));
    std::swap(pixel[0], pixel[2]);  // blue comes first
    return pixel;
  }

  GpuContext gpu;
  TestScene scene{4, 4};
  SceneNode& red = scene.addLayer("red", 0, 0, 4, 4);
  SceneNode& green = scene.addLayer("green", 0, 0, 4, 4);
  CompiledGraph graph;
  SceneTargets targets{gpu};
  MetalVideoTextures videos;
  SceneTextures textures{gpu, targets, videos};
  DrawPreparation draws{gpu, targets, textures};
  const RendererSwitches switches;
  FrameShortcuts shortcuts{switches, gpu, graph, targets, textures, videos};  // none is planned
  Presentation presentation{gpu};
  PassEncoder passes{graph, targets, textures, shortcuts, presentation};
  std::string error;
};

TEST_F(PassEncoderTest, NeighboursOnOneTargetShareARenderPass) {
  const auto clear = pass(MetalPassKind::Clear, "_rt_default", gpu::Load::Clear);
  ScenePassDescription otherClear = clear;
  otherClear.clearColor = {0, 0, 1, 1};
  compile({clear, draw(red, "_rt_default"), draw(green, "_rt_default"), draw(red, "_rt_a", gpu::Load::Clear),
           draw(red, "_rt_default"), otherClear});
  EXPECT_THAT(encode(), ElementsAre(FieldsAre(gpu::Load::Clear, 2), FieldsAre(gpu::Load::Clear, 1),
                                    FieldsAre(gpu::Load::Load, 1), FieldsAre(gpu::Load::Clear, 0)));
  EXPECT_EQ(shown("_rt_default"), kBlue);
  EXPECT_EQ(shown("_rt_a"), kRed);
}

TEST_F(PassEncoderTest, ADrawThatReadsItsTargetSeesItAsItWas) {
  SceneNode& mirror = scene.addLayer("_rt_default", 0, 0, 4, 4);
  compile({draw(red, "_rt_default", gpu::Load::Clear), draw(mirror, "_rt_default")});
  EXPECT_EQ(encode().size(), 2u);
  EXPECT_EQ(shown("_rt_default"), kRed);
}

TEST_F(PassEncoderTest, CopiesFitTheirTarget) {
  compile({draw(red, "_rt_default", gpu::Load::Clear), copy("_rt_default", "_rt_a"), copy("_rt_default", "_rt_small"),
           draw(green, "_rt_default")});
  EXPECT_EQ(encode().size(), 3u) << "of the copies only the one that scales is a render pass";
  EXPECT_EQ(shown("_rt_a"), kRed);
  EXPECT_EQ(shown("_rt_small"), kRed);
  EXPECT_EQ(shown("_rt_default"), kGreen);
}

TEST_F(PassEncoderTest, AHiddenLayerDrawsOnlyIntoItsOwnComposite) {
  scene.scene.sceneGraph->visible = false;
  red.hasLayerComposite = true;
  compile({draw(red, "_rt_default", gpu::Load::Clear), draw(red, "_rt_a", gpu::Load::Clear), draw(green, "_rt_a")});
  encode();
  EXPECT_EQ(shown("_rt_default"), kNothing);
  EXPECT_EQ(shown("_rt_a"), kRed);
}

TEST_F(PassEncoderTest, DepthIsClearedWhenItIsFirstAttached) {
  scene.scene.renderTargets["_rt_default"].hasDepth = true;
  const auto tested = [&](SceneNode& node, gpu::Load load) {
    ScenePassDescription pass = draw(node, "_rt_default", load);
    pass.depthTest = pass.depthWrite = true;
    pass.depthCompare = gpu::Compare::Less;  // so that the second picture, as near as the first, stays behind it
    return pass;
  };
  compile({tested(red, gpu::Load::Clear), draw(green, "_rt_a", gpu::Load::Clear), tested(green, gpu::Load::Load)});
  for (int frame = 0; frame < 2; ++frame) {
    EXPECT_EQ(encode().size(), 3u);
    EXPECT_EQ(shown("_rt_default"), kRed);
  }
}

// A multisampled target goes on where it was left, and its depth reaches the lights that read it.
TEST_F(PassEncoderTest, SamplesAreResolvedAfterEachPass) {
  if (!gpu.device->supportsSamples(4)) GTEST_SKIP() << "one sample only";
  scene.addTarget("_rt_volumetricsBack", 4, 4).format = TextureFormat::Depth32f;
  const auto sampled = [&](SceneNode& node, gpu::Load load) {
    ScenePassDescription pass = draw(node, "_rt_default", load);
    pass.sampleCount = 4;
    pass.depthTest = pass.depthWrite = pass.writesSceneDepth = true;
    return pass;
  };
  ScenePassDescription right = sampled(green, gpu::Load::Load);
  right.viewport = {0.5f, 0, 0.5f, 1};
  ScenePassDescription reader = draw(red, "_rt_a", gpu::Load::Clear);
  reader.textures.push_back("_rt_volumetricsBack");
  compile({sampled(red, gpu::Load::Clear), reader, right});
  EXPECT_EQ(encode().size(), 3u) << error;

  EXPECT_EQ(shown("_rt_default", 1), kRed);
  EXPECT_EQ(shown("_rt_default", 2), kGreen);
  float depth = 1;
  EXPECT_TRUE(targets.texture("_rt_volumetricsBack")->read({.width = 1, .height = 1}, 0, &depth, 4, 0));
  EXPECT_EQ(depth, 0) << "the pictures lie at the very front";
}

TEST_F(PassEncoderTest, AfterAFailureTheNextFrameIsWhole) {
  compile({draw(red, "_rt_default", gpu::Load::Clear), copy("_rt_default", "_rt_a"), copy("_rt_default", "_rt_small"),
           draw(green, "_rt_default")});
  const char* const errors[] = {"a render pass could not be started", "an effect image could not be copied",
                                "an effect image could not be resampled", "a render pass could not be started"};
  for (unsigned i = 0; i < 4; ++i) {
    gpu::failNext(gpu::Fail::Encoder, i);
    EXPECT_TRUE(encode().empty());
    EXPECT_EQ(error, errors[i]);
    EXPECT_EQ(encode().size(), 3u) << error;
  }
  EXPECT_EQ(shown("_rt_default"), kGreen);
}

TEST(MergedPassLabel, CountsEqualNeighboursAndStaysShort) {
  EXPECT_EQ(MergedPassLabel({"a"}), "a");
  EXPECT_EQ(MergedPassLabel({"a", "a", "a"}), "[3 passes] a + a x2");
  EXPECT_EQ(MergedPassLabel({"a", "b", "b", "c"}), "[4 passes] a + b x2, c");
  const std::string text = MergedPassLabel({std::string(100, 'a'), std::string(100, 'b'), std::string(100, 'c'), "d"});
  EXPECT_LT(text.size(), 270u);
  EXPECT_THAT(text, ::testing::EndsWith(" ... 2 more"));
}

}  // namespace
}  // namespace zadaradud::metal
