// What a render pass promises: loads, stores, samples, depth, and the state it starts with.
#include "Platform/Gpu/Debug.h"
#include "Platform/Gpu/TestDrawing.h"

namespace gpu {
namespace {

class RenderPassTest : public DrawingTest {
 protected:
  void SetUp() override {
    DrawingTest::SetUp();
    input = std::make_shared<VertexDesc>(VertexDesc{
        .attributes = {{0, VertexFormat::Float3, 0, 30}, {1, VertexFormat::Float4, 12, 30}}, .layouts = {{30, 28}}});
  }

  // The left part of the target, up to `right` in clip space, in one colour at one depth.
  void drawLeft(RenderEncoder& encoder, float right, float depth, std::array<float, 4> colour) {
    std::vector<float> vertices;
    for (const auto [x, y] : {std::array{-1.0f, -1.0f}, {-1.0f, 1.0f}, {right, -1.0f}, {right, 1.0f}}) {
      vertices.insert(vertices.end(), {x, y, depth});
      vertices.insert(vertices.end(), colour.begin(), colour.end());
    }
    encoder.setBuffer(Stage::Vertex, device->makeBuffer(vertices.size() * 4, vertices.data()), 0, 30);
    encoder.setBytes(Stage::Vertex, bytesOf(std::array<float, 4>{}), 0);
    encoder.draw(Prim::TriangleStrip, 0, 4);
  }

  Ref<RenderPipeline> pipeline(Format color, Format depth = Format::Invalid, uint32_t samples = 1, BlendDesc blend = {},
                               uint32_t writeMask = 15) {
    return testPipeline(*device, "mesh", "colour", color,
                        {.input = input, .blend = blend, .depth = depth, .samples = samples, .writeMask = writeMask});
  }

  std::vector<float> depths(const Ref<Texture>& texture) {
    const auto& desc = texture->desc();
    std::vector<float> read(size_t(desc.width) * desc.height);
    EXPECT_TRUE(texture->read({.width = desc.width, .height = desc.height}, 0, read.data(), desc.width * 4, 0));
    return read;
  }

  Ref<const VertexDesc> input;
};

constexpr std::array<float, 4> kSolidRed{1, 0, 0, 1}, kSolidGreen{0, 1, 0, 1};

TEST_F(RenderPassTest, AnEncoderStartsAfresh) {
  const auto output = target(4, 4);
  const auto buffer = queue->commandBuffer();
  {
    const auto first = buffer->render({.color = {.texture = output, .load = Load::Clear}});
    EXPECT_FALSE(buffer->render({.color = {.texture = output}})) << "one encoder at a time";
    first->setViewport(0, 0, 1, 1);
    first->setScissor(0, 0, 1, 1);
    first->setCull(Cull::Front);
    first->setPipeline(pipeline(Format::RGBA8));
    drawLeft(*first, 1, 0, kSolidRed);
  }  // ends by itself
  const auto second = buffer->render({.color = {.texture = output, .load = Load::Load}});
  ASSERT_TRUE(second);
  second->setPipeline(pipeline(Format::RGBA8, Format::Invalid, 1, {}, 14));
  second->setViewport(0, 0, 0, 4);  // an empty one shows nothing
  drawLeft(*second, 1, 0, kSolidRed);
  second->setViewport(0, 0, 4, 4);
  second->setScissor(2, 0, 900, 900);
  drawLeft(*second, 1, 0, kSolidGreen);
  second->end();
  buffer->commit();
  const auto read = pixels(output);
  EXPECT_EQ(read[1], kBlack);
  EXPECT_EQ(read[2], (Pixel{0, 255, 0, 0})) << "alpha is masked";
  EXPECT_EQ(read[15], (Pixel{0, 255, 0, 0}));
  const auto trace = buffer->trace();
  ASSERT_EQ(trace.size(), 2u);
  EXPECT_EQ(trace[0].load, Load::Clear);
  EXPECT_EQ(trace[1].load, Load::Load);
  EXPECT_EQ(trace[1].draws, 1u);
}

TEST_F(RenderPassTest, DepthHidesWhatLiesBehind) {
  const auto output = target(4, 1), depth = target(4, 1, Format::D32F);
  const auto buffer = queue->commandBuffer();
  const auto encoder = buffer->render({.color = {.texture = output, .load = Load::Clear},
                                       .depth = {.texture = depth, .load = Load::Clear, .clear = {1}}});
  encoder->setPipeline(pipeline(Format::RGBA8, Format::D32F));
  encoder->setDepthState(device->makeDepthState(Compare::LessEqual, true));
  drawLeft(*encoder, 0, 0.25f, kSolidRed);
  drawLeft(*encoder, 1, 0.5f, kSolidGreen);
  // Pushed back by the bias, the same surface loses against itself.
  encoder->setDepthBias(1 << 20, 0, 0);
  drawLeft(*encoder, 1, 0.5f, kSolidRed);
  // Only attached: neither tested nor written.
  encoder->setDepthBias(0, 0, 0);
  encoder->setDepthState(device->makeDepthState(Compare::Always, false));
  encoder->setScissor(3, 0, 1, 1);
  drawLeft(*encoder, 1, 0.75f, kSolidRed);
  encoder->end();
  buffer->commit();
  EXPECT_EQ(pixels(output), (std::vector<Pixel>{kRed, kRed, kGreen, kRed}));
  EXPECT_EQ(depths(depth), (std::vector<float>{0.25f, 0.25f, 0.5f, 0.5f}));
}

TEST_F(RenderPassTest, SamplesBecomeOneColourAndTheSmallestDepth) {
  ASSERT_TRUE(device->supportsSamples(4));
  const auto many = target(2, 1, Format::RGBA8, 4), manyDepths = target(2, 1, Format::D32F, 4);
  for (const bool smallest : {true, false}) {
    const auto output = target(2, 1), depth = target(2, 1, Format::D32F);
    const auto buffer = queue->commandBuffer();
    const auto encoder = buffer->render(
        {.color = {.texture = many, .resolve = output, .load = Load::Clear, .store = Store::Unknown},
         .depth = {.texture = manyDepths, .resolve = depth, .load = Load::Clear, .store = Store::Unknown, .clear = {1}},
         .resolveDepthMin = smallest});
    encoder->setPipeline(pipeline(Format::RGBA8, Format::D32F, 4));
    encoder->setDepthState(device->makeDepthState(Compare::Less, true));
    // Three quarters of the width: half the samples of the second pixel, whichever they are.
    drawLeft(*encoder, 0.5f, 0.25f, kSolidRed);
    encoder->setColorStore(Store::Resolve);
    encoder->setDepthStore(Store::StoreAndResolve);
    encoder->end();
    buffer->commit();
    const auto read = pixels(output);
    EXPECT_EQ(read[0], kRed);
    EXPECT_NEAR(read[1][0], 128, 1);
    const auto resolved = depths(depth);
    EXPECT_EQ(resolved[0], 0.25f);
    if (smallest) {
      EXPECT_EQ(resolved[1], 0.25f);
    }
    ASSERT_EQ(buffer->trace().size(), 1u);
    EXPECT_EQ(buffer->trace()[0].colorStore, Store::Resolve);
    EXPECT_EQ(buffer->trace()[0].depthStore, Store::StoreAndResolve);
  }
}

TEST_F(RenderPassTest, APassReadsItsOwnTargetAsItWas) {
  const auto output = target(2, 2);
  drawFullScreen("sample", {.color = {.texture = output, .load = Load::Clear, .clear = {1, 0, 0, 1}}},
                 [&](RenderEncoder& encoder) { encoder.setViewport(0, 0, 0, 0); });
  // Cleared to green and then painted with itself: red again.
  drawFullScreen("texel", {.color = {.texture = output, .load = Load::Clear, .clear = {0, 1, 0, 1}}},
                 [&](RenderEncoder& encoder) {
                   encoder.setScissor(0, 0, 1, 2);
                   encoder.setTexture(Stage::Fragment, output, 0);
                 });
  EXPECT_EQ(pixels(output), (std::vector<Pixel>{kRed, kGreen, kRed, kGreen}));
}

TEST_F(RenderPassTest, EachPassOfABufferReadsWhatTheOneBeforeLeft) {
  const auto output = target(2, 2);
  const auto buffer = queue->commandBuffer();
  buffer->render({.color = {.texture = output, .load = Load::Clear, .clear = {0.2, 0, 0, 0.2}}})->end();
  const auto doubling = testPipeline(*device, "fullScreen", "texel", Format::RGBA8,
                                     {.blend = {.on = true, .dstRgb = Factor::One, .dstAlpha = Factor::One}});
  for (int pass = 0; pass < 2; ++pass) {
    const auto encoder = buffer->render({.color = {.texture = output, .load = Load::Load}});
    encoder->setPipeline(doubling);
    encoder->setTexture(Stage::Fragment, output, 0);
    encoder->draw(Prim::Triangles, 0, 3);
  }
  buffer->commit();
  EXPECT_EQ(pixels(output)[3], (Pixel{204, 0, 0, 204}));
}

TEST_F(RenderPassTest, DepthIsReadPlainlyAndCompared) {
  const auto depth = target(2, 1, Format::D32F);
  const std::array<float, 2> values{0.2f, 0.8f};
  depth->write({.width = 2, .height = 1}, 0, values.data(), 8, 0);
  const auto output = target(2, 1);
  drawFullScreen("depth", {.color = {.texture = output}}, [&](RenderEncoder& encoder) {
    encoder.setTexture(Stage::Fragment, depth, 0);
    encoder.setSampler(Stage::Fragment, device->makeSampler({.mipmapped = true}), 0);  // linear, which few cards can
    encoder.setSampler(Stage::Fragment,
                       device->makeSampler({.magLinear = false, .minLinear = false, .compareGreater = true}), 1);
  });
  EXPECT_EQ(pixels(output), (std::vector<Pixel>{{51, 255, 0, 255}, {204, 0, 0, 255}}));
}

TEST_F(RenderPassTest, SignedTargetsBlend) {
  const auto output = target(1, 1, Format::RGBA16S);
  const auto buffer = queue->commandBuffer();
  const auto encoder = buffer->render({.color = {.texture = output, .load = Load::Clear, .clear = {-1, 0.25, 0, 0}}});
  encoder->setPipeline(
      pipeline(Format::RGBA16S, Format::Invalid, 1, {.on = true, .srcRgb = Factor::One, .dstRgb = Factor::One}));
  drawLeft(*encoder, 1, 0, {0.5f, 0.25f, 0, 1});
  encoder->end();
  buffer->commit();
  std::array<int16_t, 4> read;
  ASSERT_TRUE(output->read({.width = 1, .height = 1}, 0, read.data(), 8, 0));
  EXPECT_NEAR(read[0], -16384, 16);
  EXPECT_NEAR(read[1], 16384, 16);
  EXPECT_EQ(read[3], 32767);
  const std::array<int16_t, 4> sent{-32767, 16384, 0, 32767};
  output->write({.width = 1, .height = 1}, 0, sent.data(), 8, 0);
  ASSERT_TRUE(output->read({.width = 1, .height = 1}, 0, read.data(), 8, 0));
  for (int i = 0; i < 4; ++i) EXPECT_NEAR(read[i], sent[i], 8);
}

TEST_F(RenderPassTest, APipelineFitsPassesThatItWasNotMadeFor) {
  const auto output = target(2, 2), depth = target(2, 2, Format::D32F);
  drawFullScreen("texel",
                 {.color = {.texture = output, .load = Load::Clear},
                  .depth = {.texture = depth, .load = Load::Clear, .clear = {1}}},
                 [&](RenderEncoder& encoder) {
                   encoder.setPipeline(pipeline(Format::BGRA8));
                   drawLeft(encoder, 1, 0, kSolidRed);
                   encoder.setScissor(0, 0, 0, 0);
                 });
  EXPECT_EQ(pixels(output)[3], kRed);
}

TEST_F(RenderPassTest, UndefinedContentsCanBeMadeToShow) {
  paintDontCare(true);
  const auto output = target(1, 1);
  queue->commandBuffer();
  const auto buffer = queue->commandBuffer();
  buffer->render({.color = {.texture = output, .load = Load::DontCare}})->end();
  buffer->commit();
  EXPECT_EQ(pixels(output)[0], (Pixel{255, 0, 255, 255}));
  paintDontCare(false);
}

}  // namespace
}  // namespace gpu
