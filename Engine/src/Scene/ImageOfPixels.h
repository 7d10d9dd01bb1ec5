#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

#include "Scene/Image.h"

namespace zadaradud {

// A texture of one level with a copy of RGBA8 or R8 pixels, clamped and read smoothly.
std::shared_ptr<Image> ImageOfPixels(std::string name, std::int32_t width, std::int32_t height, TextureFormat format,
                                     const void* pixels, std::size_t byteCount);

}  // namespace zadaradud
