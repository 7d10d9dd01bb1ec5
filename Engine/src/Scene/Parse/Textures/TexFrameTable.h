#pragma once

#include <cstdint>
#include <span>

#include "Scene/Parse/Textures/TexStream.h"
#include "Scene/SpriteAnimation.h"

namespace zadaradud {

struct PictureSize {
  std::int32_t width = 0, height = 0;  // of its first level; 0 without levels
};

// Reads the frames of a sprite sheet, which follow its pictures. A missing table leaves `sprite` without frames, and a
// frame that names no picture is left out.
void ReadFrameTable(TexStream& file, std::span<const PictureSize> pictures, SpriteAnimation& sprite);

}  // namespace zadaradud
