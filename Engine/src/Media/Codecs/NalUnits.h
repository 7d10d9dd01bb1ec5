// The samples of H.264 and HEVC are runs of units, each behind its length.
#pragma once

#include <cstddef>
#include <vector>

#include "Media/ByteReader.h"
#include "Media/VideoStreamInfo.h"

namespace zadaradud::media {

inline unsigned AvcUnitType(Bytes unit) { return unit[0] & 31; }
inline unsigned HevcUnitType(Bytes unit) { return unit[0] >> 1 & 63; }

// The units before the first length that is 0 or does not fit.
std::vector<Bytes> NalUnitsOf(Bytes sample, std::size_t lengthSize);

// True when the sample holds a picture that no other refers to, and nothing else of weight. False in any doubt.
bool IsDisposableSample(const VideoStreamInfo& info, Bytes sample);

}  // namespace zadaradud::media
