// A picture may fill a part of its texture only, from the top left, as old files have it: their sides are powers of
// two. Whoever shows it larger than it is reads a little of what lies beyond its right and lower edge. There the
// picture goes on for two texels, so that no line of another colour is seen.
#pragma once

#include <cstdint>

#include "Scene/Image.h"
#include "Scene/Parse/Textures/WeTextureFormat.h"

namespace zadaradud {

// The picture has so many of the level's texels. Volumes stay as they are, and BC7, whose blocks cannot be continued.
void ContinuePicture(ImageData& level, const WeTextureFormat& format, std::int32_t width, std::int32_t height);

}  // namespace zadaradud
