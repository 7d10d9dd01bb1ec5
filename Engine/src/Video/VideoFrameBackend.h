// Gives the pictures of one clip in order, pass after pass, without end. It knows nothing of clocks.
// One thread at a time; only `cancel` may come from another, and not during `close`.
#pragma once

#include <cstdint>
#include <string>

#include "Video/VideoDecodePump.h"
#include "Video/VideoTextureFrame.h"

namespace zadaradud::video {

struct VideoStreamTiming {
  double durationSeconds = 0;              // 0: not known
  double frameDurationSeconds = 1.0 / 60;  // the mean step
  double metadataPeriodSeconds = 0;        // the shortest; 0: not known
};

class VideoFrameBackend {
 public:
  struct DecodedPosition {
    double seconds = 0;  // within the clip
    std::uint64_t loop = 0;
  };

  virtual ~VideoFrameBackend() = default;
  virtual bool open(std::string* error) = 0;
  virtual VideoStreamTiming streamInfo() const = 0;

  // The picture is then taken or discarded.
  virtual VideoDecodeResult decodeNext(DecodedPosition& position, std::string* error) = 0;
  virtual bool takeFrame(VideoTextureFrame& frame, std::string* error) = 0;
  virtual void discardFrame() = 0;

  // Goes on from the key frame at or before this time within the clip.
  virtual bool seek(double seconds, std::uint64_t loop, std::string* error) = 0;
  virtual std::uint64_t loopIndex() const = 0;
  // Pictures that end by this time of playback, and that no other needs, are not decoded.
  virtual void skipDisposableBefore(double seconds) = 0;

  virtual void cancel() = 0;
  virtual void close() = 0;
};

}  // namespace zadaradud::video
