#include "Scene/MetalRender/Draws/ClipSpace.h"

#include <gtest/gtest.h>

namespace zadaradud::metal {
namespace {

TEST(ClipSpace, UpInTheSceneIsUpInTheWindow) {
  const struct {
    Vector4d clip;
    Vector2d window;
  } cases[] = {
      {{-1, 1, 0, 1}, {10, 20}},
      {{1, -1, 0, 1}, {110, 70}},
      {{0, 1, 0, 2}, {60, 32.5}},
      {{0.5, 0, 0, 0}, {85, 45}},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(ClipToWindowMetal(c.clip, {10, 20, 100, 50}), c.window);
    EXPECT_EQ(ClipToWindowFlipped(c.clip, {10, 70, 100, -50}), c.window);
  }
}

TEST(ClipSpace, ABoxFromAnyCornerIsTheSameViewport) {
  const MetalViewportBox box{10, 10, 100, 50};
  EXPECT_EQ(ToMetalViewport({10, 10, 100, 50}), box);
  EXPECT_EQ(ToMetalViewport({10, 60, 100, -50}), box);
  EXPECT_EQ(ToMetalViewport({110, 60, -100, -50}), box);
}

TEST(ClipSpace, DepthEndsAtNearAndFar) {
  EXPECT_TRUE(MetalDepthInClipRange(0, 2));
  EXPECT_TRUE(MetalDepthInClipRange(2, 2));
  EXPECT_FALSE(MetalDepthInClipRange(-1e-9, 2));
  EXPECT_FALSE(MetalDepthInClipRange(2.001, 2));
  EXPECT_FALSE(MetalDepthInClipRange(0, 0));
}

}  // namespace
}  // namespace zadaradud::metal
