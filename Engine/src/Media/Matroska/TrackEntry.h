// Reads the description of one track, and decides whether it can be played.
#pragma once

#include <cstdint>

#include "Media/ByteReader.h"
#include "Media/Error.h"
#include "Media/Matroska/MatroskaTrack.h"

namespace zadaradud::media {

// A track that cannot be played is no failure: it says why. Errors carry `offset`.
bool ParseTrackEntry(Bytes entry, std::uint64_t offset, std::uint32_t maxCodecPrivateBytes, MatroskaTrack& track,
                     Error* error);

}  // namespace zadaradud::media
