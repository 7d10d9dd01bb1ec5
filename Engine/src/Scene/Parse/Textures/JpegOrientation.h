// Cameras store pictures as the sensor saw them, with a note of how to turn them.
#pragma once

#include <cstdint>
#include <span>

#include "Scene/Image.h"

namespace zadaradud {

// 1 (as it is) to 8, as the EXIF standard numbers them; 1 also for what is no JPEG or has no usable note.
int JpegOrientation(std::span<const std::uint8_t> bytes);

inline bool SwapsSides(int orientation) { return orientation >= 5 && orientation <= 8; }

// Turns RGBA pixels upright. False when there is no memory for it.
bool OrientRGBA(ImageData& picture, int orientation);

}  // namespace zadaradud
