#include "Scene/MetalRender/Draws/BlendState.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace zadaradud::metal {
namespace {

double factor(gpu::Factor factor, double sourceAlpha, double destinationColour) {
  switch (factor) {
    case gpu::Factor::Zero:
      return 0;
    case gpu::Factor::One:
      return 1;
    case gpu::Factor::SrcAlpha:
      return sourceAlpha;
    case gpu::Factor::InvSrcAlpha:
      return 1 - sourceAlpha;
    case gpu::Factor::DstColor:
      return destinationColour;
    default:
      ADD_FAILURE() << "a factor that no blend mode uses";
      return 0;
  }
}

struct Pixel {
  double colour, alpha;
};

// What the GPU makes of a drawn pixel and an old one.
Pixel blend(const MetalBlendState& state, Pixel drawn, Pixel old) {
  if (!state.on) return drawn;
  const auto channel = [&](gpu::BlendOp op, gpu::Factor source, gpu::Factor destination, double s, double d) {
    if (op == gpu::BlendOp::Max) return std::max(s, d);
    return s * factor(source, drawn.alpha, d) + d * factor(destination, drawn.alpha, d);
  };
  return {channel(state.rgbOp, state.srcRgb, state.dstRgb, drawn.colour, old.colour),
          channel(state.alphaOp, state.srcAlpha, state.dstAlpha, drawn.alpha, old.alpha)};
}

TEST(BlendState, MixesPixelsAsTheMaterialAsks) {
  constexpr Pixel drawn{0.5, 0.25}, old{0.8, 0.5};
  using Rule = AlphaBlendRule;
  const struct {
    BlendMode mode;
    Rule rule;
    Pixel expected;
    bool replaces, keepsAtZeroAlpha;
  } cases[] = {
      {BlendMode::None, Rule::Blend, {0.5, 0.25}, true, false},
      {BlendMode::Normal, Rule::Maximum, {0.5, 0.25}, true, false},
      {BlendMode::AlphaToCoverage, Rule::Blend, {0.5, 0.25}, false, false},
      {BlendMode::Translucent, Rule::Blend, {0.725, 0.4375}, false, true},
      {BlendMode::Translucent, Rule::Accumulate, {0.725, 0.625}, false, true},
      {BlendMode::Translucent, Rule::Maximum, {0.725, 0.5}, false, true},
      {BlendMode::Additive, Rule::Blend, {0.925, 0.5625}, false, true},
      {BlendMode::Additive, Rule::Accumulate, {0.925, 0.5625}, false, true},
      {BlendMode::Additive, Rule::Maximum, {0.925, 0.5}, false, true},
      {BlendMode::Multiply, Rule::Blend, {1.0, 0.75}, false, false},
      {BlendMode::Normal, Rule::Weigh, {0.125, 0.25}, false, false},
      {BlendMode::Translucent, Rule::Weigh, {0.725, 0.625}, false, true},
      {BlendMode::Additive, Rule::Weigh, {0.925, 0.625}, false, true},
      {BlendMode::Multiply, Rule::Weigh, {1.0, 0.5}, false, false},
  };
  for (const auto& c : cases) {
    const MetalBlendState state = ToMetalBlendState(c.mode, c.rule);
    const Pixel result = blend(state, drawn, old);
    SCOPED_TRACE(::testing::Message() << "mode " << int(c.mode) << ", rule " << int(c.rule));
    EXPECT_NEAR(result.colour, c.expected.colour, 1e-12);
    EXPECT_NEAR(result.alpha, c.expected.alpha, 1e-12);
    EXPECT_EQ(BlendReplacesDestination(state), c.replaces);
    EXPECT_EQ(BlendKeepsDestinationAtZeroAlpha(state), c.keepsAtZeroAlpha);
  }
}

}  // namespace
}  // namespace zadaradud::metal
