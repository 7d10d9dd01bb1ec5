#include "Media/Decoding/VtFrameDecoder.h"

#include <algorithm>
#include <utility>

namespace zadaradud::media {
namespace {

constexpr std::size_t kMaxReorderDepth = 16;
constexpr std::uint32_t kMaxConsecutiveFailures = 90;

std::string WithStatus(const std::string& text, ::media::Status status) {
  return text + " (OSStatus " + std::to_string(status) + ")";
}

}  // namespace

VtFrameDecoder::VtFrameDecoder(std::uint32_t pixelFormat, std::size_t reorderDepth, const DecoderOptions& options)
    : pixelFormat_(pixelFormat),
      reorderDepth_(reorderDepth),
      maxPending_(std::max<std::uint64_t>(options.maxPending, 1)),
      maxBuffered_(reorderDepth + options.extraBuffered + 1) {}

std::unique_ptr<VtFrameDecoder> VtFrameDecoder::Create(StreamFormat format, std::int64_t timescale,
                                                       std::size_t reorderDepth, const DecoderOptions& options,
                                                       std::string* error) {
  const auto refuse = [error](std::string text) {
    Fail(error, std::move(text));
    return nullptr;
  };
  if (!format.description) return refuse("no format description");
  if (timescale < 1 || timescale > INT32_MAX) return refuse("the video's time scale is out of range");
  if (reorderDepth > kMaxReorderDepth) {
    return refuse("the video's sample table reorders " + std::to_string(reorderDepth) + " frames, more than the " +
                  std::to_string(kMaxReorderDepth) + " a decoder may hold");
  }
  std::unique_ptr<VtFrameDecoder> decoder(new VtFrameDecoder(format.pixelFormat, reorderDepth, options));
  ::media::Status status = 0;
  decoder->session_ = options.makeSession(*format.description, {format.fullRange, static_cast<unsigned>(reorderDepth)},
                                          {std::bind_front(&VtFrameDecoder::complete, decoder.get()),
                                           std::bind_front(&VtFrameDecoder::takePicture, decoder.get())},
                                          status);
  if (decoder->session_) return decoder;
  return refuse(WithStatus(kFormatNotSupported + "the system has no decoder for this video", status));
}

bool VtFrameDecoder::healthyLocked(std::string* error) const { return failure_.empty() || Fail(error, failure_); }

bool VtFrameDecoder::failLocked(std::string text, std::string* error) {
  if (failure_.empty()) failure_ = std::move(text);
  changed_.notify_all();
  return Fail(error, failure_);
}

SubmitResult VtFrameDecoder::submit(Bytes sample, const SampleTiming& timing, bool keyFrame, std::string* error) {
  std::unique_lock lock(mutex_);
  if (!healthyLocked(error) || cancelled_) return SubmitResult::kFailed;
  if (inFlight_ >= maxPending_ || held_.size() + ready_.size() >= maxBuffered_) return SubmitResult::kBusy;
  ++inFlight_;
  const std::uint64_t tag = ++submitted_ << 16 | generation_;
  lock.unlock();
  const ::media::Status status = session_->decode({sample, timing.pts, timing.dts, timing.duration, keyFrame}, tag);
  if (status == 0) return SubmitResult::kAccepted;

  lock.lock();
  --inFlight_;
  changed_.notify_all();
  if (status == ::media::kOutOfMemory) {
    failLocked(WithStatus("could not allocate a video sample", status), error);
    return SubmitResult::kFailed;
  }
  ++skipped_;
  const bool fatal = status == ::media::kDecoderNotAvailableNow || status == ::media::kInvalidSession;
  if (!fatal && ++consecutiveFailures_ < kMaxConsecutiveFailures) return SubmitResult::kAccepted;
  failLocked(WithStatus("the video decoder refused a sample", status), error);
  return SubmitResult::kFailed;
}

void VtFrameDecoder::complete(std::uint64_t tag, ::media::Status status) {
  const std::lock_guard lock(mutex_);
  inFlight_ -= inFlight_ > 0;
  outOfOrder_ += tag >> 16 < highestCompleted_;
  highestCompleted_ = std::max(highestCompleted_, tag >> 16);
  const bool current = static_cast<std::uint16_t>(tag) == generation_;
  skipped_ += !current || status != 0;
  if (current && status != 0 && ++consecutiveFailures_ >= kMaxConsecutiveFailures) {
    failLocked(WithStatus("the video decoder keeps failing", status), nullptr);
  }
  changed_.notify_all();
}

void VtFrameDecoder::takePicture(::media::DecodedPicture picture) {
  const std::lock_guard lock(mutex_);
  if (!picture.buffer) {
    failLocked(kFormatNotSupported + picture.refusal, nullptr);
    return;
  }
  consecutiveFailures_ = 0;
  held_.emplace(picture.pts, std::move(picture.buffer));
  releaseHeldLocked(reorderDepth_);
  changed_.notify_all();
}

void VtFrameDecoder::releaseHeldLocked(std::size_t keep) {
  for (; held_.size() > keep; held_.erase(held_.begin())) {
    ready_.push_back({std::move(held_.begin()->second), held_.begin()->first});
  }
}

ReceiveResult VtFrameDecoder::receive(DecodedFrame& frame, std::chrono::milliseconds timeout, std::string* error) {
  std::unique_lock lock(mutex_);
  const auto answered = [this] { return !failure_.empty() || !ready_.empty() || inFlight_ == 0 || cancelled_; };
  if (timeout.count() > 0) changed_.wait_for(lock, timeout, answered);
  if (!healthyLocked(error)) return ReceiveResult::kFailed;
  const bool ended = draining_ && inFlight_ == 0;
  if (ended) releaseHeldLocked(0);
  if (ready_.empty()) return ended ? ReceiveResult::kEnd : ReceiveResult::kPending;
  frame = std::move(ready_.front());
  ready_.pop_front();
  return ReceiveResult::kFrame;
}

bool VtFrameDecoder::drain(std::string* error) {
  std::unique_lock lock(mutex_);
  if (!healthyLocked(error)) return false;
  draining_ = true;
  lock.unlock();
  const ::media::Status status = session_->finish();
  lock.lock();
  return status == 0 || cancelled_ ||
         failLocked(WithStatus("the video decoder could not finish its frames", status), error);
}

bool VtFrameDecoder::reset(std::string* error) {
  std::unique_lock lock(mutex_);
  if (!healthyLocked(error)) return false;
  ++generation_;
  draining_ = false;
  consecutiveFailures_ = 0;
  lock.unlock();
  const ::media::Status status = session_->discard();
  lock.lock();
  held_.clear();
  ready_.clear();
  return status == 0 || cancelled_ || failLocked(WithStatus("the video decoder could not be reset", status), error);
}

void VtFrameDecoder::cancel() {
  const std::lock_guard lock(mutex_);
  cancelled_ = true;
  changed_.notify_all();
}

std::uint64_t VtFrameDecoder::skippedFrames() const {
  const std::lock_guard lock(mutex_);
  return skipped_;
}

std::uint64_t VtFrameDecoder::outOfOrderCompletions() const {
  const std::lock_guard lock(mutex_);
  return outOfOrder_;
}

}  // namespace zadaradud::media
