// Pictures through the whole layer: what goes in, is drawn, and comes out again.
#include <algorithm>
#include <random>

#include "Platform/Gpu/PixelBuffer.h"
#include "Platform/Gpu/TestDrawing.h"
#include "Platform/Gpu/TestValidation.h"

namespace gpu {
namespace {

std::vector<std::byte> noise(size_t size) {
  std::mt19937 random(7);
  std::vector<std::byte> bytes(size);
  for (std::byte& each : bytes) each = std::byte(random());
  return bytes;
}

struct FormatCase {
  Format format;
  uint32_t blockBytes, blockSide = 1;
};
const FormatCase kFormats[] = {
    {Format::R8, 1},         {Format::R16, 2},        {Format::R16F, 2},    {Format::RG8, 2},     {Format::RG16, 4},
    {Format::RG16F, 4},      {Format::RGBA8, 4},      {Format::BGRA8, 4},   {Format::RGBA16, 8},  {Format::RGBA16S, 8},
    {Format::RGBA8_sRGB, 4}, {Format::BGRA8_sRGB, 4}, {Format::RGB10A2, 4}, {Format::BGR10A2, 4}, {Format::RGBA16F, 8},
    {Format::BC1, 8, 4},     {Format::BC2, 16, 4},    {Format::BC3, 16, 4}, {Format::BC7, 16, 4}, {Format::D16, 2},
    {Format::D32F, 4},       {Format::D32F_S8, 4}};

TEST_F(DrawingTest, EveryFormatGivesItsBytesBack) {
  for (const auto [format, blockBytes, side] : kFormats) {
    SCOPED_TRACE(int(format));
    const auto texture = device->makeTexture({.format = format, .width = 24, .height = 20, .levels = 3});
    ASSERT_TRUE(texture);
    const size_t rowBytes = (24 + side - 1) / side * blockBytes, rows = (20 + side - 1) / side;
    auto sent = noise(rowBytes * rows);
    if (format == Format::D32F || format == Format::D32F_S8)  // depths that are numbers
      for (size_t i = 0; i < sent.size(); i += 4) {
        const float depth = float(i) / float(sent.size());
        std::memcpy(&sent[i], &depth, 4);
      }
    texture->write({.width = 24, .height = 20}, 0, sent.data(), rowBytes, 0);
    std::vector<std::byte> back(sent.size());
    ASSERT_TRUE(texture->read({.width = 24, .height = 20}, 0, back.data(), rowBytes, 0));
    EXPECT_EQ(back, sent);

    // The last level is 6 by 5: blocks that reach past the edge.
    const size_t smallRow = (6 + side - 1) / side * blockBytes, smallRows = (5 + side - 1) / side;
    texture->write({.width = 6, .height = 5}, 2, sent.data(), smallRow, 0);
    std::vector<std::byte> small(smallRow * smallRows);
    ASSERT_TRUE(texture->read({.width = 6, .height = 5}, 2, small.data(), smallRow, 0));
    EXPECT_TRUE(std::equal(small.begin(), small.end(), sent.begin()));
  }
}

TEST_F(DrawingTest, LargePicturesArriveWhole) {
  for (const auto [format, blockBytes, side] : {FormatCase{Format::RGBA8, 4}, FormatCase{Format::BC7, 16, 4}}) {
    const uint32_t width = 1021, height = 4 * 1021 + 1;
    const auto texture = device->makeTexture({.format = format, .width = width, .height = height});
    const size_t rowBytes = (width + side - 1) / side * blockBytes, rows = (height + side - 1) / side;
    const auto sent = noise(rowBytes * rows);
    texture->write({.width = width, .height = height}, 0, sent.data(), rowBytes, 0);
    std::vector<std::byte> back(sent.size());
    ASSERT_TRUE(texture->read({.width = width, .height = height}, 0, back.data(), rowBytes, 0));
    EXPECT_TRUE(back == sent) << int(format);
  }
}

TEST_F(DrawingTest, BandsOfASliceAreReadWithTheCallersStrides) {
  const auto volume =
      device->makeTexture({.type = TexType::D3, .format = Format::RGBA8, .width = 5, .height = 4, .depth = 3});
  ASSERT_TRUE(volume);
  const auto sent = noise(3 * 4 * 32);  // rows of 20 bytes, 32 apart
  volume->write({.width = 5, .height = 4, .depth = 3}, 0, sent.data(), 32, 4 * 32);
  std::vector<std::byte> band(2 * 24);
  ASSERT_TRUE(volume->read({.y = 1, .z = 2, .width = 5, .height = 2}, 0, band.data(), 24, 0));
  for (size_t row = 0; row < 2; ++row)
    EXPECT_EQ(std::memcmp(&band[row * 24], &sent[2 * 4 * 32 + (row + 1) * 32], 20), 0) << row;
  EXPECT_FALSE(volume->read({.y = 3, .width = 5, .height = 2}, 0, band.data(), 24, 0)) << "past the last row";
  EXPECT_FALSE(volume->read({.x = UINT32_MAX, .width = 2, .height = 1}, 0, band.data(), 24, 0));
}

TEST_F(DrawingTest, APictureDrawnThroughAShaderKeepsEveryByte) {
  const auto picture = device->makeTexture({.format = Format::RGBA8, .width = 61, .height = 47});
  const auto sent = noise(61 * 47 * 4);
  picture->write({.width = 61, .height = 47}, 0, sent.data(), 61 * 4, 0);

  for (const char* fragment : {"texel", "sample"}) {
    SCOPED_TRACE(fragment);
    const auto pipeline = testPipeline(*device, "quad", fragment, Format::RGBA8);
    const auto output = target(61, 47);
    const auto buffer = queue->commandBuffer();
    const auto encoder = buffer->render({.color = {.texture = output, .load = Load::Clear}});
    ASSERT_TRUE(encoder);
    encoder->setPipeline(pipeline);
    encoder->setBytes(Stage::Vertex, bytesOf(quadCorners(-1, 1, 1, -1)), 0);
    encoder->setTexture(Stage::Fragment, picture, 0);
    encoder->setSampler(Stage::Fragment, device->makeSampler({}), 0);
    encoder->draw(Prim::TriangleStrip, 0, 4);
    encoder->end();
    buffer->commit();
    std::vector<std::byte> back(sent.size());
    ASSERT_TRUE(output->read({.width = 61, .height = 47}, 0, back.data(), 61 * 4, 0));
    EXPECT_EQ(back, sent);
  }
}

TEST_F(DrawingTest, CounterClockwiseFacesTheViewerAndTheFirstRowIsOnTop) {
  const auto pipeline =
      testPipeline(*device, "mesh", "colour", Format::RGBA8,
                   {.input = std::make_shared<VertexDesc>(
                        VertexDesc{.attributes = {{0, VertexFormat::Float3, 0, 30}, {1, VertexFormat::Float4, 0, 29}},
                                   .layouts = {{30, 12}, {29, 16}}})});
  // A triangle in the upper left half, against the clock as one sees it.
  const std::array<float, 9> positions{-1, 1, 0, -1, -1, 0, 1, 1, 0};
  const std::array<float, 12> tints{1, 0, 0, 1, 1, 0, 0, 1, 1, 0, 0, 1};
  const auto vertices = device->makeBuffer(sizeof positions, positions.data());
  const auto colours = device->makeBuffer(sizeof tints, tints.data());
  const std::array<uint16_t, 4> indices{99, 0, 1, 2};
  const auto order = device->makeBuffer(sizeof indices, indices.data());
  const std::array<float, 4> still{};

  struct Case {
    Winding winding;
    Cull cull;
    bool shown;
  };
  for (const auto [winding, cull, shown] :
       {Case{Winding::CounterClockwise, Cull::None, true}, Case{Winding::CounterClockwise, Cull::Back, true},
        Case{Winding::CounterClockwise, Cull::Front, false}, Case{Winding::Clockwise, Cull::Back, false}}) {
    const auto output = target(8, 8);
    const auto buffer = queue->commandBuffer();
    const auto encoder = buffer->render({.color = {.texture = output, .load = Load::Clear}});
    encoder->setWinding(winding);
    encoder->setCull(cull);
    encoder->setPipeline(pipeline);
    encoder->setBuffer(Stage::Vertex, vertices, 0, 30);
    encoder->setBuffer(Stage::Vertex, colours, 0, 29);
    encoder->setBytes(Stage::Vertex, bytesOf(still), 0);
    encoder->drawIndexed(3, false, order, 2);
    encoder->end();
    buffer->commit();
    const auto read = pixels(output);
    EXPECT_EQ(read[0], shown ? kRed : kBlack);
    EXPECT_EQ(read[63], kBlack);
  }
}

TEST_F(DrawingTest, WhatIsNotBoundReadsAsZeros) {
  const auto output = target(4, 4);
  drawFullScreen("sample", {.color = {.texture = output, .load = Load::Clear, .clear = {1, 1, 1, 1}}}, [](auto&) {});
  EXPECT_EQ(pixels(output)[5], kBlack);

  // A block that reaches past its buffer: the box lies at the buffer's end, its last half outside.
  const std::array<float, 2> half{1, 1};
  const auto uniforms = device->makeBuffer(256 + sizeof half);
  std::memcpy(uniforms->contents() + 256, &half, sizeof half);
  EXPECT_EQ(uniforms->contents()[255], std::byte(0));
  const auto moved = target(4, 4);
  const auto buffer = queue->commandBuffer();
  const auto encoder = buffer->render({.color = {.texture = moved, .load = Load::Clear}});
  encoder->setPipeline(testPipeline(*device, "quad", "texel", Format::RGBA8));
  encoder->setBuffer(Stage::Vertex, uniforms, 256, 0);
  encoder->draw(Prim::TriangleStrip, 0, 4);
  encoder->setBuffer(Stage::Vertex, uniforms, 1 << 20, 0);
  encoder->draw(Prim::TriangleStrip, 0, 4);
  encoder->end();
  buffer->commit();
  EXPECT_EQ(pixels(moved)[0], kBlack);
}

TEST_F(DrawingTest, AddressesAndFiltersAreThoseOfTheSampler) {
  const std::array<Pixel, 2> half{kRed, kGreen};
  const auto picture = device->makeTexture({.format = Format::RGBA8, .width = 2, .height = 1});
  picture->write({.width = 2, .height = 1}, 0, half.data(), 8, 0);
  struct Case {
    SamplerDesc sampler;
    Pixel outside, between;
  };
  const Pixel mixed{128, 128, 0, 255};
  for (const auto& [sampler, outside, between] :
       {Case{{.s = Address::ClampToEdge, .magLinear = false, .minLinear = false}, kGreen, kGreen},
        Case{{.s = Address::Repeat, .magLinear = false, .minLinear = false}, kRed, kGreen},
        Case{{.s = Address::ClampToBorder, .magLinear = false, .minLinear = false}, kBlack, kGreen},
        Case{{.s = Address::ClampToEdge, .anisotropy = 8}, kGreen, mixed}}) {
    const auto output = target(8, 1);
    const auto buffer = queue->commandBuffer();
    const auto encoder = buffer->render({.color = {.texture = output, .load = Load::Clear}});
    encoder->setPipeline(testPipeline(*device, "quad", "sample", Format::RGBA8));
    auto corners = quadCorners(-1, 1, 1, -1);  // texels from -0.25 to 1.75 of the picture
    for (const size_t at : {2, 6, 10, 14}) corners[at] = corners[at] * 2 - 0.125f;
    encoder->setBytes(Stage::Vertex, bytesOf(corners), 0);
    encoder->setTexture(Stage::Fragment, picture, 0);
    encoder->setSampler(Stage::Fragment, device->makeSampler(sampler), 0);
    encoder->draw(Prim::TriangleStrip, 0, 4);
    encoder->end();
    buffer->commit();
    const auto read = pixels(output);
    EXPECT_EQ(read[4], outside);
    for (int channel = 0; channel < 4; ++channel) EXPECT_NEAR(read[2][channel], between[channel], 1);
  }
}

TEST_F(DrawingTest, VolumesHaveADepth) {
  const std::array<Pixel, 2> slices{kRed, kGreen};
  const auto volume = device->makeTexture({.type = TexType::D3, .format = Format::RGBA8, .depth = 2});
  volume->write({.width = 1, .height = 1, .depth = 2}, 0, slices.data(), 4, 4);
  for (const float depth : {0.25f, 0.75f}) {
    const auto output = target(2, 2);
    drawFullScreen("volume", {.color = {.texture = output}}, [&](RenderEncoder& encoder) {
      encoder.setTexture(Stage::Fragment, volume, 0);
      encoder.setBytes(Stage::Fragment, std::as_bytes(std::span(&depth, 1)), 0);
    });
    EXPECT_EQ(pixels(output)[3], depth < 0.5 ? kRed : kGreen);
  }
}

TEST_F(DrawingTest, MipmapsAreTheAverageOfTheLevelAbove) {
  const auto texture = device->makeTexture({.format = Format::RGBA8, .width = 4, .height = 4, .levels = 3});
  std::array<Pixel, 16> checkered;
  for (size_t i = 0; i < 16; ++i) checkered[i] = (i + i / 4) % 2 ? kRed : kGreen;
  texture->write({.width = 4, .height = 4}, 0, checkered.data(), 16, 0);
  const auto copied = device->makeTexture(texture->desc());
  const auto buffer = queue->commandBuffer();
  const auto encoder = buffer->blit();
  encoder->copy(texture, copied);
  encoder->generateMipmaps(copied);
  encoder->end();
  buffer->commit();
  Pixel last;
  ASSERT_TRUE(copied->read({.width = 1, .height = 1}, 2, last.data(), 4, 0));
  EXPECT_NEAR(last[0], 128, 1);
  EXPECT_NEAR(last[1], 128, 1);
}

TEST_F(DrawingTest, KernelsCoverTheGridAndNothingElse) {
  const std::array<Pixel, 3 * 17> red = [] {
    std::array<Pixel, 3 * 17> all;
    all.fill(kRed);
    return all;
  }();
  const auto source = device->makeTexture({.format = Format::RGBA8, .width = 17, .height = 3});
  source->write({.width = 17, .height = 3}, 0, red.data(), 17 * 4, 0);
  const auto output = device->makeTexture({.format = Format::BGRA8, .width = 17, .height = 3, .usage = Read | Write});
  std::string error;
  const auto pipeline = device->makePipeline(testLibrary(*device)->function("swap"), error);
  ASSERT_TRUE(pipeline) << error;
  EXPECT_EQ(pipeline->executionWidth(), 16u);
  EXPECT_EQ(pipeline->maxThreads(), 128u);
  const auto buffer = queue->commandBuffer();
  const auto encoder = buffer->compute();
  encoder->setPipeline(pipeline);
  encoder->setTexture(source, 0);
  encoder->setTexture(output, 1);
  const float more = 0.2f;
  encoder->setBytes(std::as_bytes(std::span(&more, 1)), 0);
  encoder->dispatchThreads(17, 3, 16, 8);
  encoder->end();
  buffer->commit();
  const auto read = pixels(output);
  EXPECT_EQ(read.front(), (Pixel{255, 51, 51, 255}));  // blue comes first
  EXPECT_EQ(read.back(), read.front());
}

TEST_F(DrawingTest, PlanesOfAVideoFrameBecomeTextures) {
  const auto frame = std::make_shared<media::PixelBuffer>();
  frame->format = media::fourCharacterCode("420v");
  frame->planes = {{.width = 4, .height = 2, .rowBytes = 6, .bytes = noise(10)},  // the last row has no padding
                   {.width = 2, .height = 1, .rowBytes = 4, .bytes = noise(4)}};
  const auto luma = device->makeTexture(frame, 0, {.format = Format::R8, .width = 4, .height = 2});
  ASSERT_TRUE(luma);
  std::array<std::byte, 8> read;
  ASSERT_TRUE(luma->read({.width = 4, .height = 2}, 0, read.data(), 4, 0));
  EXPECT_EQ(std::memcmp(read.data(), &frame->planes[0].bytes[0], 4), 0);
  EXPECT_EQ(std::memcmp(&read[4], &frame->planes[0].bytes[6], 4), 0);
  EXPECT_TRUE(device->makeTexture(frame, 1, {.format = Format::RG8, .width = 2, .height = 1}));
  EXPECT_FALSE(device->makeTexture(frame, 0, {.format = Format::R8, .width = 4, .height = 3})) << "past its end";
  EXPECT_FALSE(device->makeTexture(frame, 2, {.format = Format::R8, .width = 1, .height = 1}));
  frame->surfaceBacked = false;
  EXPECT_FALSE(device->makeTexture(frame, 0, {.format = Format::R8, .width = 4, .height = 2}));
}

}  // namespace
}  // namespace gpu
