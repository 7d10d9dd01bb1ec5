#include "Utils/Algorism.h"

#include <gtest/gtest.h>

#include <limits>
#include <set>

namespace zadaradud::algorism {
namespace {

TEST(PerlinNoise, IsTheReferenceNoise) {
  EXPECT_EQ(std::set<int>(kPermutation.begin(), kPermutation.end()).size(), 256u);
  EXPECT_DOUBLE_EQ(PerlinNoise(3.14, 42, 7), 0.13691995878400012);
  EXPECT_EQ(PerlinNoise(-3, 17, 300), 0);
}

TEST(PerlinNoise, RepeatsAndCopesWithAnyNumber) {
  EXPECT_DOUBLE_EQ(PerlinNoise(-0.25, 0.5, 0.75), PerlinNoise(255.75, 0.5, 0.75 - 512));
  EXPECT_EQ(PerlinNoise(1e300, -1e300, 0), 0);
  EXPECT_EQ(PerlinNoise(std::numeric_limits<double>::infinity(), 0.5, 0.5), 0);
  EXPECT_EQ(PerlinNoise(0.5, std::numeric_limits<double>::quiet_NaN(), 0.5), 0);
}

TEST(CalculatePersperctiveDistance, FitsTheSizeIntoTheView) {
  EXPECT_DOUBLE_EQ(CalculatePersperctiveDistance(90, 2), 1);
  EXPECT_EQ(CalculatePersperctiveDistance(50, 0), 0);
}

}  // namespace
}  // namespace zadaradud::algorism
