// The pictures of a clip, through our own readers and the system's decoder.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Media/Decoding/VtFrameDecoder.h"
#include "Video/ClipReader.h"
#include "Video/VideoFrameBackend.h"

namespace zadaradud {
struct Image;
}

namespace zadaradud::video {

// A larger clip that lies in memory moves to a temporary file once it is open. ZORVANE_VIDEO_SPILL_BYTES, or 8 MiB.
std::uint64_t NativeVideoPayloadSpillBytes();

// Empty for an image that stands for a clip; else why it does not.
std::string WhyNoClip(const Image* image);
inline constexpr const char* kEmptyMediaPath = "video media path must not be empty";

class NativeVideoBackend final : public VideoFrameBackend, private VideoDecodeSource {
 public:
  // What is wrong with the argument is told by `open`.
  explicit NativeVideoBackend(std::shared_ptr<const Image> image);
  explicit NativeVideoBackend(std::string mediaPath);

  bool open(std::string* error) override;
  VideoStreamTiming streamInfo() const override { return timing_; }
  VideoDecodeResult decodeNext(DecodedPosition& position, std::string* error) override;
  bool takeFrame(VideoTextureFrame& frame, std::string* error) override;
  void discardFrame() override { heldFrame_ = {}; }
  bool seek(double seconds, std::uint64_t loop, std::string* error) override;
  std::uint64_t loopIndex() const override { return pump_.loopIndex(); }
  void skipDisposableBefore(double seconds) override { skipBefore_ = seconds; }
  void cancel() override;
  void close() override;

 private:
  bool notCancelled(std::string* error) const;
  bool openReader(std::string* error);
  bool openDecoder(std::string* error);
  void spillLargePayload();
  std::optional<DisplayTransform> displayOf(std::uint32_t width, std::uint32_t height, std::string* error) const;
  bool restartAt(std::size_t sample, std::string* error);
  bool lateAndDisposable(const media::Sample& sample) const;

  VideoDecodeStatus ReadPacket(std::string* error) override;
  VideoDecodeStatus SendPacket(std::string* error) override;
  VideoDecodeStatus SendDrainRequest(std::string* error) override;
  VideoDecodeStatus ReceiveFrame(std::string* error) override;
  bool RestartAtStreamStart(std::string* error) override;
  bool IsCancelled() const override { return cancelled_; }

  std::string name_, openError_, mediaPath_;
  std::shared_ptr<media::ByteSource> payload_;  // of a clip in memory; keeps its image alive
  std::optional<ClipReader> clip_;
  VideoStreamTiming timing_;
  std::size_t endSample_ = 0;  // from here on, all samples were cut away

  std::unique_ptr<media::VtFrameDecoder> decoder_;
  std::atomic<media::VtFrameDecoder*> liveDecoder_ = nullptr;  // the same, for `cancel`
  std::atomic<bool> cancelled_ = false;

  std::size_t nextSample_ = 0;
  std::vector<std::uint8_t> packet_;  // of the sample before the next
  bool decoderBusy_ = false;          // or draining: a picture is worth waiting for
  media::DecodedFrame heldFrame_;
  std::int64_t minPts_ = 0;  // earlier pictures lack what they refer to, or were cut away
  double skipBefore_ = -std::numeric_limits<double>::infinity();
  VideoDecodePump pump_{*this, 256};
};

}  // namespace zadaradud::video
