// Samples go in, in decode order; pictures come out, in the order of their times. Whatever the caller does, only a few
// of either are held.
//
// One thread submits and receives; `cancel` may come from any. A failure is final, and keeps its first text.
#pragma once

#include <chrono>
#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "Media/Decoding/StreamFormat.h"
#include "Platform/Media/DecompressionSession.h"

namespace zadaradud::media {

struct DecoderOptions {
  std::uint64_t maxPending = 2;     // samples that the session has not taken yet; at least 1
  std::uint64_t extraBuffered = 1;  // pictures that may wait, beyond the reorder depth + 1
  // Tests put a session of their own here.
  std::function<decltype(::media::makeDecompressionSession)> makeSession = ::media::makeDecompressionSession;
};

struct SampleTiming {
  std::int64_t pts = 0, dts = 0, duration = 0;
};

struct DecodedFrame {
  std::shared_ptr<const ::media::PixelBuffer> image;
  std::int64_t pts = 0;
};

enum class SubmitResult { kAccepted, kBusy /* nothing was taken: receive first */, kFailed };
enum class ReceiveResult { kFrame, kPending, kEnd /* after `drain`, all were delivered */, kFailed };

class VtFrameDecoder {
 public:
  static std::unique_ptr<VtFrameDecoder> Create(StreamFormat format, std::int64_t timescale, std::size_t reorderDepth,
                                                const DecoderOptions& options, std::string* error);

  // A cancelled decoder fails without a text.
  SubmitResult submit(Bytes sample, const SampleTiming& timing, bool keyFrame, std::string* error);
  // Waits only while a sample is in flight.
  ReceiveResult receive(DecodedFrame& frame, std::chrono::milliseconds timeout, std::string* error);
  // The stream has ended: all pictures become ready.
  bool drain(std::string* error);
  // Drops everything, to start over at a key frame.
  bool reset(std::string* error);
  void cancel();

  std::uint32_t pixelFormat() const { return pixelFormat_; }
  bool usingHardware() const { return session_->usingHardware(); }
  std::uint64_t skippedFrames() const;
  std::uint64_t outOfOrderCompletions() const;

 private:
  VtFrameDecoder(std::uint32_t pixelFormat, std::size_t reorderDepth, const DecoderOptions& options);

  void complete(std::uint64_t tag, ::media::Status status);
  void takePicture(::media::DecodedPicture picture);
  void releaseHeldLocked(std::size_t keep);
  bool failLocked(std::string text, std::string* error);
  bool healthyLocked(std::string* error) const;

  const std::uint32_t pixelFormat_;
  const std::size_t reorderDepth_;
  const std::uint64_t maxPending_, maxBuffered_;

  mutable std::mutex mutex_;  // never held while the session is called, whose callbacks take it
  std::condition_variable changed_;
  std::multimap<std::int64_t, std::shared_ptr<const ::media::PixelBuffer>> held_;  // by time
  std::deque<DecodedFrame> ready_;
  std::uint64_t inFlight_ = 0, submitted_ = 0, highestCompleted_ = 0, skipped_ = 0, outOfOrder_ = 0;
  std::uint16_t generation_ = 0;
  std::uint32_t consecutiveFailures_ = 0;
  bool draining_ = false, cancelled_ = false;
  std::string failure_;

  std::unique_ptr<::media::DecompressionSession> session_;  // last: its callbacks end before the rest does
};

}  // namespace zadaradud::media
