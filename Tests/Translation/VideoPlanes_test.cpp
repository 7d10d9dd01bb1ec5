// Videos in two planes, sampled by an effect that knows nothing of them, beside what ffmpeg makes of the same frame.
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "Tests/Translation/Effect.h"

namespace translation {
namespace {

constexpr uint32_t kWidth = 320, kHeight = 180;

constexpr std::string_view kVertex = R"(
attribute vec3 a_Position;
attribute vec2 a_TexCoord;
varying vec2 v_TexCoord;
void main() { gl_Position = vec4(a_Position, 1.0); v_TexCoord = a_TexCoord; }
)";
constexpr std::string_view kFragment = R"(
uniform sampler2D g_Texture0;
varying vec2 v_TexCoord;
void main() { gl_FragColor = texSample2D(g_Texture0, v_TexCoord); }
)";

std::string read(const std::filesystem::path& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>()};
}

class VideoPlanes : public testing::Test {
 protected:
  // One smooth frame, as a player would get it and as ffmpeg shows it.
  void SetUp() override {
    const std::string frame = testing::TempDir() + "frame" + std::to_string(getpid());  // tests run side by side
    const std::string planes = frame + ".nv12", colours = frame + ".rgba";
    const std::string size = std::to_string(kWidth) + "x" + std::to_string(kHeight);
    const std::string quiet = "ffmpeg -y -loglevel error ";
    const std::string make =
        quiet + "-f lavfi -i gradients=s=" + size +
        ":x0=0:y0=0:x1=319:y1=179:n=3:c0=0xe04030:c1=0x30c050:c2=0x3040e0 -frames:v 1 -pix_fmt nv12 -f rawvideo " +
        planes;
    const std::string show = quiet + "-f rawvideo -pix_fmt nv12 -s " + size + " -i " + planes +
                             " -sws_flags accurate_rnd+full_chroma_int+bilinear -pix_fmt rgba -f rawvideo " + colours;
    ASSERT_EQ(std::system((make + " && " + show).c_str()), 0);
    planes_ = read(planes);
    colours_ = read(colours);
    ASSERT_EQ(planes_.size(), kWidth * kHeight * 3 / 2);
    ASSERT_EQ(colours_.size(), kWidth * kHeight * 4);
    std::filesystem::remove(planes);
    std::filesystem::remove(colours);
  }

  Effect player() const {
    const auto device = gpu::systemDevice();
    Effect effect(device, kVertex, kFragment, {0});
    const auto plane = [&](gpu::Format format, uint32_t divisor, size_t offset) {
      const gpu::Region all{.width = kWidth / divisor, .height = kHeight / divisor};
      auto texture = device->makeTexture({.format = format, .width = all.width, .height = all.height});
      texture->write(all, 0, planes_.data() + offset, kWidth, 0);
      return texture;
    };
    effect.bind("g_Texture0", plane(gpu::Format::R8, 1, 0));
    effect.bind("_we_VideoChroma0", plane(gpu::Format::RG8, 2, kWidth * kHeight));
    effect.set("_we_VideoRange0", {16 / 255.0f, 255 / 219.0f, 128 / 255.0f, 255 / 224.0f});
    effect.set("_we_VideoMatrix0", {1.402f, -0.344136f, -0.714136f, 1.772f});  // BT.601
    effect.set("_we_VideoUvTransform0", {1, 0, 0, 1});
    return effect;
  }

  // In levels of 8 bits, as a screen has them.
  long difference(const Colour& drawn, uint32_t x, uint32_t y) const {
    long most = 0;
    for (size_t i = 0; i < 4; ++i) {
      const auto expected = static_cast<unsigned char>(colours_[(size_t(y) * kWidth + x) * 4 + i]);
      most = std::max(most, std::abs(std::lround(drawn[i] * 255) - expected));
    }
    return most;
  }

 private:
  std::string planes_, colours_;
};

TEST_F(VideoPlanes, LookLikeTheFrameThatFfmpegShows) {
  const Picture drawn = player().draw(kWidth, kHeight);
  for (uint32_t y = 0; y < kHeight; ++y)
    for (uint32_t x = 0; x < kWidth; ++x) ASSERT_LE(difference(drawn.at(x, y), x, y), 2) << x << ',' << y;
}

TEST_F(VideoPlanes, ATurnedFrameHasNothingAroundIt) {
  Effect effect = player();
  effect.set("_we_VideoUvTransform0", {0, 1, -1, 0});  // a quarter turn, without corners
  effect.set("_we_VideoUvOffset0", {0, 1});
  const Picture quarter = effect.draw(kHeight, kWidth);
  for (uint32_t y = 0; y < kWidth; ++y)
    for (uint32_t x = 0; x < kHeight; ++x)
      ASSERT_LE(difference(quarter.at(x, y), y, kHeight - 1 - x), 2) << x << ',' << y;

  effect.set("_we_VideoUvTransform0", {0.7f, 0.7f, -0.7f, 0.7f});
  effect.set("_we_VideoUvOffset0", {-0.2f, 0.5f});
  const Picture turned = effect.draw(64, 64);
  EXPECT_EQ(turned.at(0, 0), (Colour{0, 0, 0, 0}));
  EXPECT_EQ(turned.at(32, 32)[3], 1);
}

}  // namespace
}  // namespace translation
