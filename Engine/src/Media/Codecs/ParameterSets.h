// The range flag in the sequence parameter sets of H.264 and HEVC. The pixel format of a stream depends on it, and is
// chosen before the decoder has seen a picture.
#pragma once

#include <cstdint>

#include "Media/ByteReader.h"

namespace zadaradud::media {

// The H.264 profiles that state their chroma format and bit depth.
bool IsHighAvcProfile(std::uint8_t profile);

// Each takes the unit with its header, and answers false for one that says nothing or cannot be read.
bool AvcSequenceStatesFullRange(Bytes unit);
bool HevcSequenceStatesFullRange(Bytes unit);

}  // namespace zadaradud::media
