// The pixel formats of .tex files, which number them, and of effects, which name them for their render targets.
#pragma once

#include <cstdint>
#include <string_view>

#include "Scene/TextureFormat.h"

namespace zadaradud {

struct WeTextureFormat {
  std::int32_t code;
  std::string_view name;
  TextureFormat storage;       // of a texture's levels; three channels are stored as four
  std::int32_t bytesPerTexel;  // 0 for blocks
  TextureFormat targetFormat;  // of a render target
};

// Null when there is no such format. Names are told apart by letter case.
const WeTextureFormat* WeFormatOfCode(std::int32_t code);
const WeTextureFormat* WeFormatOfName(std::string_view name);

// The size of a level; 0 when a side isn't positive.
std::uint64_t WeStoredBytes(const WeTextureFormat& format, std::int32_t width, std::int32_t height,
                            std::int32_t slices);

}  // namespace zadaradud
