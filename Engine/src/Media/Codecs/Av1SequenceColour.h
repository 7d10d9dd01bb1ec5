// The colour that the sequence header of an AV1 stream states.
#pragma once

#include <cstdint>

#include "Media/ByteReader.h"

namespace zadaradud::media {

struct Av1SequenceColour {
  std::uint8_t seqProfile = 0, bitDepth = 8;
  bool monochrome = false, fullRange = false, descriptionPresent = false;
  std::uint8_t primaries = 2, transfer = 2, matrix = 2;
};

// Looks for the first sequence header in a run of units. A failure leaves `out` as it was.
bool ReadAv1SequenceColour(Bytes units, Av1SequenceColour* out);

}  // namespace zadaradud::media
