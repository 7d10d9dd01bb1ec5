#include <cmath>

#include "Platform/Gpu/TestDrawing.h"

namespace gpu {
namespace {

using ScalerTest = DrawingTest;

// How bright a slanted edge is at a point of the unit square, averaged over a square of that side.
float slanted(float x, float y, float side) {
  float sum = 0;
  for (int i = 0; i < 64; ++i) {
    const float u = x + (float(i % 8) + 0.5f) / 8 * side, v = y + (float(i / 8) + 0.5f) / 8 * side;
    sum += u * 0.9f + v * 0.35f > 0.62f ? 1 : 0;
  }
  return sum / 64;
}

std::vector<Pixel> edge(uint32_t side) {
  std::vector<Pixel> all(size_t(side) * side);
  for (uint32_t i = 0; i < side * side; ++i) {
    const auto light = uint8_t(
        std::lround(slanted(float(i % side) / float(side), float(i / side) / float(side), 1 / float(side)) * 255));
    all[i] = {light, light, light, 255};
  }
  return all;
}

double distance(const std::vector<Pixel>& left, const std::vector<Pixel>& right) {
  double sum = 0;
  for (size_t i = 0; i < left.size(); ++i) sum += std::pow(double(left[i][0]) - right[i][0], 2);
  return std::sqrt(sum / double(left.size()));
}

TEST_F(ScalerTest, EdgesComeOutCloserToTheTruthThanFromAFilter) {
  const auto small = edge(32), truth = edge(64);
  const auto picture = device->makeTexture({.format = Format::RGBA8, .width = 32, .height = 32});
  picture->write({.width = 32, .height = 32}, 0, small.data(), 128, 0);

  const auto filtered = target(64, 64);
  drawFullScreen("sample", {.color = {.texture = filtered}}, [&](RenderEncoder& encoder) {
    encoder.setTexture(Stage::Fragment, picture, 0);
    encoder.setSampler(Stage::Fragment, device->makeSampler({}), 0);
  });

  ASSERT_TRUE(device->supportsScaler());
  const auto scaler = device->makeScaler({.format = Format::RGBA8, .inW = 32, .inH = 32, .outW = 64, .outH = 64});
  ASSERT_TRUE(scaler);
  EXPECT_EQ(picture->desc().usage & scaler->inputUsage(), scaler->inputUsage());
  const auto scaled = device->makeTexture({.format = Format::RGBA8,
                                           .width = 64,
                                           .height = 64,
                                           .usage = scaler->outputUsage() | Read,
                                           .storage = Storage::Private});
  const auto buffer = queue->commandBuffer();
  scaler->encode(*buffer, picture, scaled);
  buffer->commit();

  const double ours = distance(pixels(scaled), truth), plain = distance(pixels(filtered), truth);
  EXPECT_LT(ours, plain * 0.8) << ours << " and " << plain;
  EXPECT_FALSE(device->makeScaler({.format = Format::RGBA8, .inW = 32, .inH = 32, .outW = 16, .outH = 64}));
}

}  // namespace
}  // namespace gpu
