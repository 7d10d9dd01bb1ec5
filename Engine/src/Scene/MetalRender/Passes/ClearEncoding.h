#pragma once

#include <array>

#include "Platform/Gpu/Commands.h"

namespace zadaradud::metal {

// Fills the texture with one colour; a depth texture with the colour's red. False when the GPU refused.
bool EncodeClear(gpu::CommandBuffer& commands, const gpu::Ref<gpu::Texture>& texture,
                 const std::array<double, 4>& colour);

}  // namespace zadaradud::metal
