#include "Scene/MetalRender/Draws/BlendState.h"

namespace zadaradud::metal {

using gpu::BlendOp;
using gpu::Factor;

namespace {

// What adds light over nothing is seen there all the same, as if it covered; what multiplies changes only what is
// there.
MetalBlendState Weighed(BlendMode mode) {
  MetalBlendState state;
  state.on = true;
  state.alphaToCoverage = mode == BlendMode::AlphaToCoverage;
  state.srcRgb = mode == BlendMode::Multiply ? Factor::DstColor : Factor::SrcAlpha;
  state.srcAlpha = mode == BlendMode::Multiply ? Factor::Zero : Factor::One;
  switch (mode) {
    case BlendMode::Translucent:
      state.dstRgb = state.dstAlpha = Factor::InvSrcAlpha;
      break;
    case BlendMode::Additive:
      state.dstRgb = Factor::One;
      state.dstAlpha = Factor::InvSrcAlpha;
      break;
    case BlendMode::Multiply:
      state.dstRgb = Factor::InvSrcAlpha;
      state.dstAlpha = Factor::One;
      break;
    default:
      state.dstRgb = state.dstAlpha = Factor::Zero;
      break;
  }
  return state;
}

}  // namespace

MetalBlendState ToMetalBlendState(BlendMode mode, AlphaBlendRule rule) {
  if (rule == AlphaBlendRule::Weigh) return Weighed(mode);
  MetalBlendState state;
  bool blendsOver = false;
  switch (mode) {
    case BlendMode::None:
      break;
    case BlendMode::AlphaToCoverage:
      state.alphaToCoverage = true;
      break;
    case BlendMode::Translucent:
      state.srcRgb = Factor::SrcAlpha;
      state.dstRgb = Factor::InvSrcAlpha;
      state.srcAlpha = rule == AlphaBlendRule::Accumulate ? Factor::One : Factor::SrcAlpha;
      state.dstAlpha = Factor::InvSrcAlpha;
      blendsOver = true;
      break;
    case BlendMode::Additive:
      state.srcRgb = state.srcAlpha = Factor::SrcAlpha;
      state.dstRgb = state.dstAlpha = Factor::One;
      blendsOver = true;
      break;
    case BlendMode::Multiply:
      state.srcRgb = Factor::DstColor;
      state.dstRgb = Factor::InvSrcAlpha;
      state.dstAlpha = Factor::One;
      blendsOver = true;
      break;
    case BlendMode::Normal:
    default:
      state.on = true;
      break;
  }
  if (!blendsOver) return state;
  state.on = true;
  if (rule == AlphaBlendRule::Maximum) {
    state.alphaOp = BlendOp::Max;
    state.srcAlpha = state.dstAlpha = Factor::One;
  }
  return state;
}

bool BlendReplacesDestination(const MetalBlendState& state) {
  if (state.alphaToCoverage) return false;
  if (!state.on) return true;
  return state.rgbOp == BlendOp::Add && state.alphaOp == BlendOp::Add && state.srcRgb == Factor::One &&
         state.srcAlpha == Factor::One && state.dstRgb == Factor::Zero && state.dstAlpha == Factor::Zero;
}

bool BlendKeepsDestinationAtZeroAlpha(const MetalBlendState& state) {
  const auto keeps = [](Factor destination) {
    return destination == Factor::One || destination == Factor::InvSrcAlpha;
  };
  if (state.alphaToCoverage || !state.on) return false;
  if (state.rgbOp != BlendOp::Add || state.srcRgb != Factor::SrcAlpha || !keeps(state.dstRgb)) return false;
  if (state.alphaOp == BlendOp::Max) return state.srcAlpha == Factor::One && state.dstAlpha == Factor::One;
  const bool addsNothing =
      state.srcAlpha == Factor::Zero || state.srcAlpha == Factor::One || state.srcAlpha == Factor::SrcAlpha;
  return state.alphaOp == BlendOp::Add && addsNothing && keeps(state.dstAlpha);
}

}  // namespace zadaradud::metal
