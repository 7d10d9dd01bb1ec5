// A still picture of a clip, made without a GPU.
#pragma once

#include <cstdint>
#include <vector>

#include "Media/DisplayMatrix.h"
#include "Video/VideoTextureFrame.h"

namespace zadaradud::video {

struct PictureSize {
  std::uint32_t width = 0, height = 0;
  bool operator==(const PictureSize&) const = default;
};

struct PosterImage {
  PictureSize size;
  std::vector<std::uint8_t> rgb;  // row by row from the top
};

// Of a picture in two planes, as it is stored. Of ten bits, the upper eight count.
PosterImage MakePosterImage(const VideoTextureFrame& frame);

// Turned, and stretched smoothly to this size.
PosterImage DrawUpright(const PosterImage& image, media::Orientation orientation, PictureSize size);

}  // namespace zadaradud::video
