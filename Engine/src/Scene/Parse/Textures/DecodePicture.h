#pragma once

#include "Scene/Image.h"

namespace zadaradud {

// Turns the bytes of a PNG, JPEG, GIF, BMP or TGA file that `picture` holds into RGBA pixels, upright, and sets its
// size. False when they don't decode.
bool DecodePicture(ImageData& picture);

}  // namespace zadaradud
