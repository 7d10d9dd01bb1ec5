#pragma once

#include "Platform/Gpu/Pipeline.h"
#include "Scene/RenderGraph/DrawPass.h"
#include "Scene/SceneMaterial.h"

namespace zadaradud::metal {

// How a draw's pixels and those of its target become one.
struct MetalBlendState : gpu::BlendDesc {
  bool alphaToCoverage = false;
  bool operator==(const MetalBlendState&) const = default;
};

MetalBlendState ToMetalBlendState(BlendMode mode, AlphaBlendRule rule);

// Nothing of the old pixel is left, whatever is drawn.
bool BlendReplacesDestination(const MetalBlendState& state);

// A drawn pixel with alpha 0 leaves the old one as it was.
bool BlendKeepsDestinationAtZeroAlpha(const MetalBlendState& state);

}  // namespace zadaradud::metal
