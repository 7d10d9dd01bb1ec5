// Reads single texels of a decoded picture on the processor, block formats included.
#pragma once

#include <cstdint>

#include "Scene/Image.h"

namespace zadaradud {

// Red is the lowest byte, alpha the highest. Transparent black outside the picture and beyond the end of its bytes;
// opaque white for every format past R8.
std::uint32_t TexelRgba(const ImageData& level, TextureFormat format, std::int32_t x, std::int32_t y);

namespace texel_detail {

// A texel of the eight bytes that hold a block's colours. Only DXT1 has blocks of three colours and a clear texel.
std::uint32_t Bc1Colour(const std::uint8_t* block, std::int32_t x, std::int32_t y, bool alwaysFourColours);

}  // namespace texel_detail
}  // namespace zadaradud
