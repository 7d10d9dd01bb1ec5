// Reads the video track of an MP4 or QuickTime file as a table of samples. Fragmented and encrypted files are refused.
// Every size and count is checked against the box that holds it, and against the limits.
//
// An open reader never changes, and may be read on any number of threads.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Media/ByteSource.h"
#include "Media/KeyframeIndex.h"

namespace zadaradud::media {

struct IsoBmffLimits {
  std::uint64_t maxMoovBytes = 128 << 20;
  std::uint32_t maxSamples = 4'000'000;
  std::uint32_t maxTopLevelBoxes = 100'000;
  std::uint32_t maxTracks = 256;
  std::uint32_t maxEditEntries = 4096;
  std::uint32_t maxCodecConfigBytes = 1 << 20;
  std::uint32_t maxSampleBytes = 256 << 20;
};

bool LooksLikeIsoBmff(const ByteSource& source);

class IsoBmffReader {
 public:
  static std::unique_ptr<IsoBmffReader> Open(std::shared_ptr<ByteSource> source, Error* error,
                                             const IsoBmffLimits& limits = {});

  bool readSample(std::size_t index, std::vector<std::uint8_t>* out, Error* error) const;

  std::optional<std::size_t> findKeyframeAtOrBefore(std::int64_t pts) const {
    return keyframes.findAtOrBefore(samples, pts);
  }

  std::shared_ptr<ByteSource> source;
  IsoBmffLimits limits;
  VideoStreamInfo info;
  std::vector<Sample> samples;
  KeyframeIndex keyframes;
  std::int64_t editDuration = 0;  // ticks; what lies behind it was cut away. 0 where no edit list says so
  std::uint32_t majorBrand = 0;
  std::vector<std::string> warnings;

 private:
  IsoBmffReader() = default;
};

}  // namespace zadaradud::media
