#include "Scene/MetalRender/Draws/QuadCoverage.h"

#include <gtest/gtest.h>

namespace zadaradud::metal {
namespace {

const MetalQuad kFull{{{{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}}}, {0, 1, 2, 0, 2, 3}};

// Moves points to the middle of the depth range.
Matrix4f atDepth(float depth) {
  Matrix4f matrix = Matrix4f::Identity();
  matrix(2, 3) = depth;
  return matrix;
}

TEST(QuadCoverage, AFullQuadCoversAnyViewport) {
  for (const std::uint32_t size : {1u, 100u, 16384u}) EXPECT_TRUE(QuadCoversViewport(kFull, atDepth(0.5), size, size));
  EXPECT_FALSE(QuadCoversViewport(kFull, atDepth(0.5), 0, 100));

  MetalQuad mirrored = kFull;
  mirrored.indices = {2, 1, 0, 3, 2, 0};
  EXPECT_TRUE(QuadCoversViewport(mirrored, atDepth(0.5), 100, 100));
}

TEST(QuadCoverage, ACornerMayLackAQuarterPixelAndNoMore) {
  for (const bool covers : {true, false}) {
    MetalQuad quad = kFull;
    const float inset = (covers ? 0.24f : 0.26f) * 2 / 100;
    quad.positions[2] = {1 - inset, 1 - inset, 0};
    EXPECT_EQ(QuadCoversViewport(quad, atDepth(0.5), 100, 100), covers);
  }
}

TEST(QuadCoverage, ADrawThatMayBeClippedProvesNothing) {
  EXPECT_TRUE(QuadCoversViewport(kFull, atDepth(0), 100, 100)) << "depth is 0 whatever the vertices are";
  EXPECT_FALSE(QuadCoversViewport(kFull, atDepth(1), 100, 100));
  MetalQuad near = kFull;
  for (auto& position : near.positions) position[2] = 1e-7f;
  EXPECT_FALSE(QuadCoversViewport(near, atDepth(0), 100, 100));
  Matrix4f behind = atDepth(0.5);
  behind(3, 3) = -1;
  EXPECT_FALSE(QuadCoversViewport(kFull, behind, 100, 100));
}

TEST(QuadCoverage, RefusesTrianglesThatDoNotMakeAQuad) {
  const std::array<std::uint8_t, 6> shapes[] = {
      {0, 1, 2, 0, 2, 4},  // no such vertex
      {0, 1, 1, 0, 2, 3},  // a line
      {0, 1, 2, 2, 1, 0},  // one triangle twice
      {0, 1, 2, 0, 1, 3},  // both on the same side of what they share
  };
  for (const auto& indices : shapes) {
    MetalQuad quad = kFull;
    quad.indices = indices;
    EXPECT_FALSE(QuadCoversViewport(quad, atDepth(0.5), 100, 100)) << ::testing::PrintToString(indices);
  }
}

}  // namespace
}  // namespace zadaradud::metal
