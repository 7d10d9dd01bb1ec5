// Pictures through the whole layer: what goes in, is drawn, and comes out again.
#include <algorithm>
#include <random>

#include "Platform/Gpu/TestDrawing.h"
#include "Platform/Gpu/ValidatedTests.h"

namespace gpu {
namespace {

using Pixel = std::array<uint8_t, 4>;

constexpr Pixel kBlack{0, 0, 0, 0}, kRed{255, 0, 0, 255}, kGreen{0, 255, 0, 255};

class Drawing : public testing::Test {
 protected:
  void SetUp() override {
    device = systemDevice();
    ASSERT_TRUE(device);
    queue = device->makeQueue();
    ASSERT_TRUE(queue);
  }

  Ref<Texture> target(uint32_t width, uint32_t height, Format format = Format::RGBA8, uint32_t samples = 1) {
    return device->makeTexture({.type = samples > 1 ? TexType::D2MS : TexType::D2,
                                .format = format,
                                .width = width,
                                .height = height,
                                .samples = samples,
                                .usage = Read | Target,
                                .storage = Storage::Private});
  }

  std::vector<Pixel> pixels(const Ref<Texture>& texture) {
    const auto& desc = texture->desc();
    std::vector<Pixel> read(size_t(desc.width) * desc.height);
    EXPECT_TRUE(texture->read({.width = desc.width, .height = desc.height}, 0, read.data(), desc.width * 4, 0));
    return read;
  }

  Ref<Device> device;
  Ref<Queue> queue;
};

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

TEST_F(Drawing, EveryFormatGivesItsBytesBack) {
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

TEST_F(Drawing, BandsOfASliceAreReadWithTheCallersStrides) {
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

TEST_F(Drawing, APictureDrawnThroughAShaderKeepsEveryByte) {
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

TEST_F(Drawing, CounterClockwiseFacesTheViewerAndTheFirstRowIsOnTop) {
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

}  // namespace
}  // namespace gpu
