// A track of a Matroska or WebM file, and one frame of it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "Media/VideoStreamInfo.h"

namespace zadaradud::media {

enum class MatroskaTrackKind : std::uint8_t { kOther, kVideo, kAudio };

enum class MatroskaCodec : std::uint8_t { kUnknown, kVp9, kAv1, kH264, kHevc, kVp8, kOpus, kVorbis, kAac, kMp3 };

MatroskaCodec MatroskaCodecOf(std::string_view codecId);

struct MatroskaTrack {
  std::uint32_t number = 0;
  std::uint64_t uid = 0;
  MatroskaTrackKind trackKind = MatroskaTrackKind::kOther;
  std::uint8_t trackType = 0;
  std::string codecId;
  MatroskaCodec codec = MatroskaCodec::kUnknown;
  bool supported = false;  // only such a track has packets
  std::string unsupportedReason;
  bool enabled = true, lacing = true;
  std::vector<std::uint8_t> codecPrivate;
  std::int64_t defaultDuration = 0, codecDelay = 0, seekPreRoll = 0;  // nanoseconds
  std::vector<std::uint8_t> stripPrefix;                              // what the file leaves out before every frame

  std::uint32_t pixelWidth = 0, pixelHeight = 0, displayWidth = 0, displayHeight = 0;
  std::uint64_t displayUnit = 0;
  std::uint8_t bitsPerChannel = 0;
  ColourDescription colour;
  DisplayMatrix displayMatrix = kIdentityDisplayMatrix;

  double samplingRate = 0;
  std::uint32_t channels = 0, audioBitDepth = 0;
};

struct MatroskaPacket {
  std::uint64_t offset = 0;
  std::int64_t time = 0, duration = 0;  // nanoseconds; a duration of 0 is not known
  std::uint32_t size = 0;               // without the track's prefix
  std::int32_t discardPadding = 0;      // nanoseconds
  bool keyFrame = false, invisible = false;
};

}  // namespace zadaradud::media
