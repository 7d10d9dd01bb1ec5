// Tells pictures and video clips by their first bytes.
#pragma once

#include <cstdint>
#include <span>

#include "Scene/Image.h"

namespace zadaradud {

enum class Magic { None, Png, Jpeg, Gif, Bmp, Tiff, IsoMedia, Matroska };

Magic SniffMagic(std::span<const std::uint8_t> bytes);

inline bool IsClip(Magic magic) { return magic == Magic::IsoMedia || magic == Magic::Matroska; }
ImageType TypeOf(Magic magic);  // None for clips and what isn't known

}  // namespace zadaradud
