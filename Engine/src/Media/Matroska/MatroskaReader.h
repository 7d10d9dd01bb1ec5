// Reads Matroska and WebM: the tracks, where every frame of the playable ones lies, and one video track as a table of
// samples. It scans the whole file when it opens, and trusts no index in it. Damage behind the first key frame ends
// the scan with a warning, so that a file plays up to there.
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
#include "Media/Codecs/Vp9FrameHeader.h"
#include "Media/KeyframeIndex.h"
#include "Media/Matroska/MatroskaTrack.h"

namespace zadaradud::media {

inline constexpr std::int64_t kNanosecondsPerSecond = 1'000'000'000;

struct MatroskaOptions {
  std::uint64_t maxHeaderBytes = 16 << 20;  // of all headers and lace tables together
  std::uint32_t maxTracks = 64;
  std::uint32_t maxCodecPrivateBytes = 1 << 20;
  std::uint32_t maxLacedFrames = 256;
  std::uint64_t maxFrameBytes = 64 << 20;
  std::uint64_t maxFrames = 4'000'000;  // of all tracks together
  std::int64_t indexTimeBudgetMs = 60'000;
  std::uint64_t maxSampleBytes = 256 << 20;
  bool indexClusters = true;  // false stops at the first cluster: no packets, no samples
};

bool LooksLikeMatroska(const ByteSource& source);

class MatroskaReader {
 public:
  // `error` means something only when null is returned.
  static std::unique_ptr<MatroskaReader> Open(std::shared_ptr<ByteSource> source, Error* error,
                                              const MatroskaOptions& options = {});

  // The whole frame, with its track's prefix. `track` is an index into `tracks`.
  bool readSample(std::size_t index, std::vector<std::uint8_t>* out, Error* error) const;
  bool readPacket(std::size_t track, std::size_t index, std::vector<std::uint8_t>* out, Error* error) const;

  std::optional<std::size_t> findVideoKeyframeAtOrBefore(std::int64_t pts) const {
    return keyframes.findAtOrBefore(samples, pts);
  }

  std::shared_ptr<ByteSource> source;
  MatroskaOptions options;
  std::string docType;
  std::uint64_t timecodeScale = 1'000'000;  // nanoseconds per tick
  std::int64_t segmentDuration = 0;         // nanoseconds; 0 when the file does not say
  std::vector<MatroskaTrack> tracks;
  std::size_t videoTrack = 0;
  VideoStreamInfo info;                              // in nanoseconds
  std::vector<std::vector<MatroskaPacket>> packets;  // by track
  std::vector<Sample> samples;                       // one for each packet of the video track
  KeyframeIndex keyframes;
  std::optional<Vp9FrameHeader> vp9Header;
  std::vector<std::string> warnings;

 private:
  MatroskaReader() = default;
};

}  // namespace zadaradud::media
