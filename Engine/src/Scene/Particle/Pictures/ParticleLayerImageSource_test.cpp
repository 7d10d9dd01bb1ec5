#include "Scene/Particle/Pictures/ParticleLayerImageSource.h"

#include <gtest/gtest.h>

#include <random>

#include "Scene/Parse/Textures/TestTextures.h"
#include "Scene/Particle/Pictures/SampleLevel.h"
#include "Scene/Particle/Pictures/TexelRgba.h"
#include "Utils/Testing.h"

namespace zadaradud {
namespace {

ImageData Level(int width, int height, const std::string& bytes) {
  ImageData level{width, height, 1, static_cast<std::int64_t>(bytes.size())};
  level.pixels.reset(new std::uint8_t[bytes.size()]);
  std::ranges::copy(bytes, level.pixels.get());
  return level;
}

std::string RandomBytes(std::size_t count) {
  std::mt19937 chance(count);
  std::string bytes(count, 0);
  for (char& byte : bytes) byte = static_cast<char>(chance());
  return bytes;
}

std::shared_ptr<Image> Picture(int width, int height, const std::string& bytes) {
  const auto image = std::make_shared<Image>();
  image->header.imageWidth = width;
  image->header.imageHeight = height;
  image->slots.emplace_back().levels.push_back(Level(width, height, bytes));
  return image;
}

std::shared_ptr<Image> Plain(int width, int height, int value) {
  return Picture(width, height, std::string(width * height * 4, static_cast<char>(value)));
}

TEST(TexelRgba, AgreesWithImageMagickOnTheBlockFormats) {
  const testing::TemporaryFolder folder;
  for (const auto& [format, name, blockBytes] : {std::tuple(TextureFormat::Dxt1, "DXT1", 8),
                                                 {TextureFormat::Dxt3, "DXT3", 16},
                                                 {TextureFormat::Dxt5, "DXT5", 16}}) {
    constexpr int kWidth = 30, kHeight = 22;
    const std::string blocks = RandomBytes(8 * 6 * blockBytes);
    const std::string header = "DDS " + testing::Words({124, 0x81007, kHeight, kWidth, int(blocks.size()), 0, 0}) +
                               std::string(44, 0) + testing::Words({32, 4}) + name +
                               testing::Words({0, 0, 0, 0, 0, 0x1000, 0, 0, 0, 0});
    const std::string theirs =
        testing::OutputOf("convert " + folder.Write("blocks.dds", header + blocks) + " -alpha set -depth 8 rgba:-");
    ASSERT_EQ(theirs.size(), kWidth * kHeight * 4u);
    const ImageData level = Level(kWidth, kHeight, blocks);
    for (int i = 0; i < kWidth * kHeight * 4; ++i)
      ASSERT_EQ(TexelRgba(level, format, i / 4 % kWidth, i / 4 / kWidth) >> (i % 4 * 8) & 255, std::uint8_t(theirs[i]))
          << name << " byte " << i;
  }
}

TEST(TexelRgba, ReadsNothingBeyondItsBytes) {
  const ImageData level = Level(8, 8, "\x01\x02\x03\x04\x05");
  EXPECT_EQ(TexelRgba(level, TextureFormat::Rg8, 1, 0), 0xFF000403);
  EXPECT_EQ(TexelRgba(level, TextureFormat::R8, 4, 0), 0xFF000005);
  EXPECT_EQ(TexelRgba(level, TextureFormat::Rgba8, 1, 0), 0u);
  EXPECT_EQ(TexelRgba(level, TextureFormat::Dxt1, 0, 0), 0u);
  EXPECT_EQ(TexelRgba(level, TextureFormat::R8, -1, 0), 0u);
  EXPECT_EQ(TexelRgba(level, TextureFormat::Bc7, 0, 0), 0xFFFFFFFF);
}

TEST(RowSampler, IsTheMeanOfFourSingleReads) {
  using namespace particle_image_detail;
  const auto image = Picture(13, 9, RandomBytes(13 * 9 * 4));
  image->slots[0].levels.push_back(Level(6, 4, RandomBytes(6 * 4 * 4 - 9)));
  const std::vector<double> us{0.01, 0.4, 0.97};
  for (const TextureFilter filter : {TextureFilter::Linear, TextureFilter::Nearest})
    for (const double level : {0.0, 0.6, 5.0}) {
      image->header.sample = {TextureWrap::Repeat, TextureWrap::Clamp, filter, filter, filter};
      RowSampler sampler(*image, us, 0.15, 0.2, level);
      for (const double v : us)
        for (std::size_t i = 0; i < us.size(); ++i) {
          Vector4d mean;
          for (const double du : {-0.15, 0.15})
            for (const double dv : {-0.2, 0.2}) mean += SampleBetweenLevels(*image, us[i] + du, v + dv, level) * 0.25;
          EXPECT_LT(linalg::Norm(sampler.Row(v)[i].Cast<double>() - mean), 1e-3) << level << " " << v << " " << i;
        }
    }
}

TEST(ParticleLayerImageSource, HasASampleForEachCellThatIsHalfOpaque) {
  const auto padded = Plain(32, 32, 255), clip = Plain(8, 8, 255);
  padded->header.imageWidth = 20;
  clip->header.isClip = true;
  const std::pair<ParticleImageSurface, std::size_t> cases[] = {
      {{Plain(16, 9, 127)}, 8},
      {{Plain(16, 9, 126)}, 0},
      {{Plain(2, 2, 255)}, 1},
      {{Plain(7680, 8, 255)}, 960},
      {{padded}, 40},
      {{clip}, 0},
      {{nullptr}, 0},
      {{Plain(8, 8, 255), Plain(2, 2, 127)}, 4},
      {{Plain(8, 8, 254), Plain(2, 2, 126)}, 0},
      {{.image = Plain(3, 2, 127), .fixedSize = true, .size = {12, 8}}, 6},
      {{.image = Plain(961, 1, 255), .fixedSize = true, .size = {12, 8}}, 0},
  };
  for (const auto& each : cases) {
    ParticleLayerImageSource source;
    source.surfaces = {each.first};
    source.Rebuild();
    EXPECT_EQ(source.samples.size(), each.second) << &each - cases;
  }
}

TEST(ParticleLayerImageSource, SeesOnlyTheFirstFrameOfASheet) {
  const auto sheet = Plain(16, 8, 255);
  for (int i = 0; i < 16 * 8; ++i)
    if (i % 16 >= 12) sheet->slots[0].levels[0].pixels[i * 4 + 3] = 0;
  // The right half of the picture, upright and turned: its own right half is empty, or its lower one.
  SpriteFrame upright{.x = 0.5f, .uLength = 8, .vLength = 8}, turned = upright;
  upright.uAxisX = turned.vAxisX = 0.5f;
  upright.vAxisY = turned.uAxisY = 1;
  for (const auto& [frame, places] :
       {std::pair(upright, std::vector<Vector2f>{{-2, -2}, {-2, 2}}), {turned, {{-2, -2}, {2, -2}}}}) {
    sheet->header.sprite.frames = {frame, {}};
    ParticleLayerImageSource source;
    source.surfaces = {{.image = sheet, .playsSheet = true}};
    source.Rebuild();
    std::vector<Vector2f> found;
    for (const ParticleImageSample& sample : source.samples) found.push_back(sample.point);
    EXPECT_EQ(found, places);
  }
}

TEST(ParticleLayerImageSource, PutsSamplesOnAPuppetsTrianglesAndBones) {
  ParticleLayerImageSource source;
  const auto corner = [](float u, float v, int bone) {
    return ParticleImageVertex{{u * 80, v * -80, 0}, {u, v}, {bone}, {1}};
  };
  source.surfaces = {{.image = Plain(8, 8, 255), .triangles = {{corner(0, 0, 0), corner(1, 0, 1), corner(0, 1, 7)}}}};
  const Matrix4f bones[] = {Matrix4f::Identity(), linalg::Translation({0, 0, 5}).Cast<float>()};
  source.boneTransforms = [&] { return std::span(bones); };
  source.Rebuild();
  std::vector<Vector3d> places;
  for (const ParticleImageSample& sample : source.samples) places.push_back(source.LocalPosition(sample, {1, 0, 0}));
  EXPECT_EQ(places, (std::vector<Vector3d>{{21, -20, 0}, {61, -20, 5}, {21, -60, 0}}));
}

TEST(ParticleLayerImageSource, SamplesAnewOnlyWhenItMust) {
  ParticleLayerImageSource source;
  source.surfaces = {{Plain(8, 8, 255)}};
  source.enabled = true;
  int rebuilds = 0;
  source.afterRebuild = [&](auto&) { ++rebuilds; };
  source.update = [](auto& self) { self.transform[12] = self.lastPrepareTime; };
  for (const auto& [time, periodic, wanted] : {std::tuple(0, true, 1), {1, true, 1}, {5, false, 1}, {5, true, 2}}) {
    source.Prepare(time, periodic);
    EXPECT_EQ(rebuilds, wanted) << time;
  }
  EXPECT_EQ(source.previousTransform[12], 1);
  source.surfaces[0].image = Plain(4, 8, 255);
  source.Prepare(5, false);
  EXPECT_EQ(source.samples.size(), 2u);
  source.enabled = false;
  source.Prepare(6, false);
  EXPECT_TRUE(source.samples.empty());
}

}  // namespace
}  // namespace zadaradud
