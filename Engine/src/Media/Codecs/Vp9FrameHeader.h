// The start of a VP9 frame. Matroska keeps no record for VP9, so profile and colour are read from the first key frame.
#pragma once

#include <cstdint>

#include "Media/ByteReader.h"
#include "Media/Error.h"

namespace zadaradud::media {

struct Vp9FrameHeader {
  std::uint8_t profile = 0;
  bool showExistingFrame = false, keyFrame = false, intraOnly = false, showFrame = false, errorResilient = false;
  bool colourConfigRead = false;  // else the fields below say nothing
  std::uint8_t bitDepth = 8, colourSpace = 0, colourRange = 0, subsamplingX = 1, subsamplingY = 1;
  std::uint32_t width = 0, height = 0;
};

// A failure leaves `header` as it was.
bool ParseVp9UncompressedHeader(Bytes frame, Vp9FrameHeader* header, Error* error);

}  // namespace zadaradud::media
