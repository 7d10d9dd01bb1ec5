// A playing clip, as the renderer sees it: once per frame it says what time it is, and takes the picture of that time.
// Times are seconds of playback, which run on past the clip's end; a time that wraps would be a seek at every loop.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "Video/VideoTextureFrame.h"

namespace zadaradud {
struct Image;
}

namespace zadaradud::video {

struct VideoPlaybackState {
  bool paused = false;  // the renderer's business; a source follows `seconds` alone
  float rate = 1;
  double seconds = 0;
};

struct VideoSourceStats {
  std::uint64_t sourceId = 0, framesQueued = 0, seeks = 0;
  double shortestInterval = 0;
  std::uint64_t intervals = 0;
};

class VideoTextureSource {
 public:
  virtual ~VideoTextureSource() = default;

  // Opens the clip and waits for its first picture, once; later calls repeat the answer.
  virtual bool prime(std::string* error) = 0;
  // Fails from the moment when decoding has failed.
  virtual bool syncPlayback(const VideoPlaybackState& state, std::string* error) = 0;
  // Puts the latest picture that is due on show. Never waits for the decoder.
  virtual bool refreshFrame(std::string* error) = 0;
  virtual VideoTextureFrame currentFrame() const = 0;

  virtual double durationSeconds() const = 0;
  virtual double playbackSeconds() const = 0;  // within the clip
  virtual std::uint64_t loopCount() const = 0;
  virtual double frameDurationSeconds() const = 0;  // as measured; 0 at first
  virtual VideoSourceStats sourceStats() const = 0;
};

// What is wrong with the clip itself shows at `prime`.
std::shared_ptr<VideoTextureSource> CreateVideoTextureSource(std::shared_ptr<const Image> image, std::string* error);
std::shared_ptr<VideoTextureSource> CreateVideoTextureSourceForFile(const std::string& path, std::string* error);

// The sources of this process that were primed and still live.
std::uint32_t OpenVideoDecoderCount();

}  // namespace zadaradud::video
