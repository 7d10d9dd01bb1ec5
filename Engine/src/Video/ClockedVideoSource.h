// Stands between the renderer's clock and a decoder's own pace. A thread decodes a few pictures ahead and then sleeps;
// the renderer's thread puts them on show when they are due, and asks for a seek when the clock has jumped.
#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

#include "Video/FramePacing.h"
#include "Video/VideoFrameBackend.h"
#include "Video/VideoTextureSource.h"

namespace zadaradud::video {

class ClockedVideoSource final : public VideoTextureSource {
 public:
  ClockedVideoSource(std::unique_ptr<VideoFrameBackend> backend, std::string name,
                     std::chrono::milliseconds firstFrameWait = std::chrono::seconds(2));
  ~ClockedVideoSource() override;

  bool prime(std::string* error) override;
  bool syncPlayback(const VideoPlaybackState& state, std::string* error) override;
  bool refreshFrame(std::string* error) override;
  VideoTextureFrame currentFrame() const override;
  double durationSeconds() const override;
  double playbackSeconds() const override;
  std::uint64_t loopCount() const override;
  double frameDurationSeconds() const override;
  VideoSourceStats sourceStats() const override;

 private:
  using Clock = std::chrono::steady_clock;

  struct DecodedFrameSlot {
    VideoTextureFrame frame;
    std::uint64_t loop = 0;
    // Its own time, or that of the seek which it answers if that is earlier: seeking there again would find no better.
    double dueFrom = 0;
  };

  struct Seek {
    double target = 0;
    Clock::time_point requestedAt;
    bool pending = false;   // the decode thread has not taken it yet
    bool inFlight = false;  // none of its pictures has arrived yet
    double latency = 0;     // of the last one, in seconds of playback
  };

  bool primeOnce();
  void stop();

  void decodeLoop();
  VideoDecodeResult decodeNextFrame(double target, DecodedFrameSlot& slot, std::string& error);
  void queueDecodedFrame(DecodedFrameSlot slot, std::uint64_t generation);
  void fail(const std::string& text);

  std::uint64_t loopAt(double seconds) const;
  double mediaSecondsAt(double seconds) const;
  double backwardSlackSeconds() const;
  double playedSinceSeekLocked() const;
  double forwardSlackSecondsLocked() const;
  bool seekInFlightCoversLocked() const;
  void requestSeekLocked();
  void seekBackIfBehindLocked(double slack);
  bool isDueLocked(const DecodedFrameSlot& slot) const;
  void promoteNextFrameLocked();

  const std::unique_ptr<VideoFrameBackend> backend_;
  const std::string name_;
  const std::chrono::milliseconds firstFrameWait_;
  const std::uint64_t sourceId_;
  std::once_flag primed_;
  std::string primeError_;

  mutable std::mutex mutex_;
  std::condition_variable changed_;
  double duration_ = 0, frameDuration_ = 1.0 / 60;  // fixed before the thread starts
  double desiredSeconds_ = 0;
  float rate_ = 1;
  std::deque<DecodedFrameSlot> pending_;
  std::optional<DecodedFrameSlot> display_;  // there from the moment when the source is open
  bool displayStale_ = false;                // it was on show before a seek backwards
  Seek seek_;
  std::uint64_t generation_ = 0;  // counts the seeks; pictures of an earlier one are dropped
  std::uint64_t framesQueued_ = 0, loops_ = 0;
  VideoFramePacingEstimator pacing_;
  bool opened_ = false, stopping_ = false;
  std::string failure_;
  std::thread thread_;
};

}  // namespace zadaradud::video
