#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <sstream>

#include "Scene/Parse/Textures/TestTextures.h"
#include "Scene/Particle/ParticleNoise.h"
#include "Utils/Algorism.h"

namespace zadaradud {
namespace {

float ReadBits(std::istream& from) {
  std::uint32_t bits = 0;
  from >> bits;
  return std::bit_cast<float>(bits);
}

TEST(ParticleNoise, IsWhatAScriptWorksOutToTheBit) {
  std::string table;
  for (const std::uint8_t byte : algorism::kPermutation)
    table += {"0123456789abcdef"[byte / 16], "0123456789abcdef"[byte % 16]};
  std::istringstream lines(testing::OutputOf("python3 " ZORVANE_TESTS "/Fixtures/particle_noise.py " + table));
  std::vector<float> xs, ys, zs, wanted;
  for (std::string line; std::getline(lines, line);) {
    SCOPED_TRACE(line);
    std::istringstream words(line);
    const float x = xs.emplace_back(ReadBits(words)), y = ys.emplace_back(ReadBits(words)),
                z = zs.emplace_back(ReadBits(words));
    std::int32_t seed = 0, octaves = 0;
    words >> seed >> octaves;
    ASSERT_EQ(ParticleNoise::Simplex1(x), ReadBits(words));
    ASSERT_EQ(ParticleNoise::Simplex2(x, y), ReadBits(words));
    ASSERT_EQ(ParticleNoise::Simplex3(x, y, z), wanted.emplace_back(ReadBits(words)));
    ASSERT_EQ(ParticleNoise::Fbm2(x, y, octaves), ReadBits(words));
    ASSERT_EQ(ParticleNoise::OpenSimplex2(seed, x, y), ReadBits(words));
    ASSERT_EQ(ParticleNoise::OpenSimplex2Fbm(seed, x, y, octaves), ReadBits(words));
  }
  std::vector<float> many(403);
  ASSERT_EQ(xs.size(), many.size());
  ParticleNoise::Simplex3(xs, ys, zs, many);
  EXPECT_EQ(many, wanted);
}

TEST(ParticleNoise, StaysInRangeFarOutAndIsZeroForWhatIsNoNumber) {
  const std::vector<float> xs{3e9f, -3e9f, 0x1p31f, 1e20f, 3e38f, INFINITY, -INFINITY, NAN}, ys(8, 0.3f);
  std::vector<float> many(8);
  ParticleNoise::Simplex3(xs, ys, xs, many);
  for (std::size_t i = 0; i < xs.size(); ++i) {
    const float x = xs[i];
    EXPECT_EQ(many[i], ParticleNoise::Simplex3(x, 0.3f, x)) << x;
    for (const float noise : {ParticleNoise::Simplex1(x), ParticleNoise::Fbm2(x, 0.3f, 16), many[i],
                              ParticleNoise::OpenSimplex2Fbm(INT32_MAX, 0.3f, x, 16)})
      EXPECT_LE(std::abs(noise), std::isfinite(x) ? 1.01 : 0) << x;
  }
}

}  // namespace
}  // namespace zadaradud
