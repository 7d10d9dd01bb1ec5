// The sound of a clip as interleaved floats, a tenth of a second at a time. Times are nanoseconds. One thread at a
// time.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "Audio/Decoding/PcmDecoder.h"
#include "Video/WebM/WebMError.h"

namespace zadaradud::video {

struct AudioSampleBuffer {
  std::vector<float> samples;
  std::int64_t presentationTime = 0;
};

class ZVWebMAudioReader {
 public:
  ZVWebMAudioReader(std::unique_ptr<sound::PcmDecoder> decoder, std::int64_t startTime);

  // Starts again with later times. A positive `limit` ends the pass after so long, to keep it as long as the picture's.
  void rewind(std::int64_t timeOffset, std::int64_t limit);
  // Nothing at the end, or after a failure.
  std::optional<AudioSampleBuffer> copyNextSampleBuffer();

  sound::PcmFormat format() const { return format_; }
  std::int64_t startTime() const { return startTime_; }
  std::int64_t timeOffset() const { return timeOffset_; }
  bool atEnd() const { return ended_; }
  const std::optional<ZVWebMError>& error() const { return error_; }  // until the next rewind

 private:
  const std::unique_ptr<sound::PcmDecoder> decoder_;
  const sound::PcmFormat format_;
  const std::int64_t startTime_;
  std::int64_t timeOffset_ = 0;
  std::uint64_t frames_ = 0, limitFrames_ = UINT64_MAX;  // of this pass
  bool ended_ = false;
  std::optional<ZVWebMError> error_;
};

}  // namespace zadaradud::video
