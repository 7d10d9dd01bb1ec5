// Work on a texture as a whole. Both answer false when the GPU refused; labels are set only for tools that ask.
#pragma once

#include <array>
#include <string_view>

#include "Platform/Gpu/Commands.h"

namespace zadaradud::metal {

// Fills the texture, all levels of it, with one colour; a depth texture with the colour's red.
bool EncodeClear(gpu::CommandBuffer& commands, const gpu::Ref<gpu::Texture>& texture,
                 const std::array<double, 4>& colour, std::string_view label = "clear new target");

// Between textures of one size and format.
bool EncodeCopy(gpu::CommandBuffer& commands, const gpu::Ref<gpu::Texture>& from, const gpu::Ref<gpu::Texture>& to,
                std::string_view label);

}  // namespace zadaradud::metal
