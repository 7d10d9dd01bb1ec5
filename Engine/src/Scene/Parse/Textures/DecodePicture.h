#pragma once

#include "Scene/Image.h"

namespace zadaradud {

inline constexpr int kLargestPictureSide = 16384;  // of a texture on any device

// Turns the bytes of a PNG, JPEG, GIF, BMP or TGA file that `picture` holds into RGBA pixels, upright, and sets its
// size. False when they don't decode, or by their header are larger than a texture can be.
bool DecodePicture(ImageData& picture);

}  // namespace zadaradud
