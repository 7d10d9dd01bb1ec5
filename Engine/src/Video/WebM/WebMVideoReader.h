// The compressed pictures of a clip, in decode order, from a key frame on. To loop, a player moves the offset on by the
// clip's duration and seeks back, so that times keep rising. One thread at a time.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "Video/WebM/WebMFile.h"

namespace zadaradud::video {

struct VideoSampleBuffer {
  std::shared_ptr<const ::media::FormatDescription> format;
  std::vector<std::uint8_t> bytes;
  std::int64_t presentationTime = 0, decodeTime = 0, duration = 0;
  bool dependsOnOthers = false, doNotDisplay = false;
};

class ZVWebMVideoReader {
 public:
  static constexpr std::int64_t kBeforeAll = INT64_MIN;

  explicit ZVWebMVideoReader(std::shared_ptr<const ZVWebMFile> file);

  // Answers the time of the key frame that comes next, without the offset.
  std::int64_t seekToTime(std::int64_t time);
  // Nothing at the end, or after a failure; the next call tries the same sample again.
  std::optional<VideoSampleBuffer> copyNextSampleBuffer();

  bool atEnd() const { return next_ >= file_->frameCount; }
  const std::optional<ZVWebMError>& error() const { return error_; }  // until the next seek

  std::int64_t timeOffset = 0;

 private:
  const std::shared_ptr<const ZVWebMFile> file_;
  std::size_t next_ = 0;
  std::optional<ZVWebMError> error_;
};

}  // namespace zadaradud::video
