// All that a decoder must know of a video stream before its first sample.
#pragma once

#include <cstdint>
#include <vector>

#include "Platform/Media/Attachments.h"

namespace media {

// The largest picture of the codecs' highest levels. A clip holds about a dozen at a time.
inline constexpr uint64_t kMaxPicturePixels = 8192 * 4352;

struct FormatDescription {
  uint32_t codec = 0;  // "avc1", "hvc1", "vp09" or "av01"
  uint32_t width = 0, height = 0;
  std::vector<uint8_t> record;  // the codec's configuration, as MP4 stores it
  Attachments attachments;
};

}  // namespace media
