#include "Video/ClockedVideoSource.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <exception>
#include <utility>

#include "Platform/Dispatch/Threads.h"
#include "Scene/Image.h"
#include "Utils/Log.h"
#include "Video/NativeVideoBackend.h"

namespace zadaradud::video {
namespace {

using enum VideoDecodeResult;
using media::Fail;

constexpr std::size_t kQueueDepth = 8;
// Scripts choose rates and times. Far beyond this, the times of neighbouring pictures would be the same number.
constexpr double kLatestSeconds = 1e12;

std::atomic<std::uint64_t> lastSourceId = 0;
std::atomic<std::uint32_t> openSources = 0;

double PositiveOr(double value, double otherwise) { return value > 0 && std::isfinite(value) ? value : otherwise; }

}  // namespace

std::shared_ptr<VideoTextureSource> CreateVideoTextureSource(std::shared_ptr<const Image> image, std::string* error) {
  if (std::string fault = WhyNoClip(image.get()); !fault.empty()) {
    Fail(error, std::move(fault));
    return nullptr;
  }
  return std::make_shared<ClockedVideoSource>(std::make_unique<NativeVideoBackend>(image), image->name);
}

std::shared_ptr<VideoTextureSource> CreateVideoTextureSourceForFile(const std::string& path, std::string* error) {
  if (!path.empty()) return std::make_shared<ClockedVideoSource>(std::make_unique<NativeVideoBackend>(path), path);
  Fail(error, kEmptyMediaPath);
  return nullptr;
}

std::uint32_t OpenVideoDecoderCount() { return openSources; }

ClockedVideoSource::ClockedVideoSource(std::unique_ptr<VideoFrameBackend> backend, std::string name,
                                       std::chrono::milliseconds firstFrameWait)
    : backend_(std::move(backend)),
      name_(std::move(name)),
      firstFrameWait_(firstFrameWait),
      sourceId_(++lastSourceId) {}

ClockedVideoSource::~ClockedVideoSource() {
  if (!opened_) return;
  stop();
  --openSources;
}

bool ClockedVideoSource::prime(std::string* error) {
  std::call_once(primed_, [this] {
    try {
      if (primeOnce()) return;
    } catch (const std::exception& exception) {
      primeError_ = std::string("failed to initialize video: ") + exception.what();
    }
    if (backend_) stop();
  });
  return opened_ || Fail(error, primeError_);
}

bool ClockedVideoSource::primeOnce() {
  if (!backend_) return Fail(&primeError_, "video source has no decoder");
  if (std::string text; !backend_->open(&text)) {
    return Fail(&primeError_, text.empty() ? "failed to open the video" : text);
  }
  const VideoStreamTiming timing = backend_->streamInfo();
  std::unique_lock lock(mutex_);
  duration_ = PositiveOr(timing.durationSeconds, 0);
  frameDuration_ = PositiveOr(timing.frameDurationSeconds, frameDuration_);
  pacing_.Reset(timing.metadataPeriodSeconds);
  desiredSeconds_ = 0;
  thread_ = std::thread([this, logScope = ZadaradudLogScope()] {
    dispatch::setThreadName("video source");
    SetZadaradudLogScope(logScope);
    try {
      decodeLoop();
    } catch (const std::exception& exception) {
      fail(exception.what());
    }
  });
  changed_.wait_for(lock, firstFrameWait_, [this] { return display_ || !failure_.empty(); });
  if (!display_) return Fail(&primeError_, failure_.empty() ? "timed out waiting for the first video frame" : failure_);
  opened_ = true;
  ++openSources;
  return true;
}

void ClockedVideoSource::stop() {
  {
    const std::lock_guard lock(mutex_);
    stopping_ = true;
    pending_.clear();
    display_.reset();
  }
  backend_->cancel();
  changed_.notify_all();
  if (thread_.joinable()) thread_.join();
  backend_->close();
}

// The decode thread.

void ClockedVideoSource::decodeLoop() {
  for (double target = 0;;) {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [this] { return stopping_ || seek_.pending || pending_.size() < kQueueDepth; });
    if (stopping_) return;
    const bool seeking = std::exchange(seek_.pending, false);
    if (seeking) target = seek_.target;
    const std::uint64_t generation = generation_;
    const double wanted = desiredSeconds_;
    lock.unlock();

    std::string error;
    if (seeking && !backend_->seek(mediaSecondsAt(target), loopAt(target), &error)) {
      return fail(error.empty() ? "video seek failed" : error);
    }
    backend_->skipDisposableBefore(std::max(wanted, target));
    DecodedFrameSlot slot;
    const VideoDecodeResult result = decodeNextFrame(target, slot, error);
    if (result == kDecodeCancelled) return;
    if (result == kDecodeFailed) return fail(error.empty() ? "video decoding failed" : error);
    queueDecodedFrame(std::move(slot), generation);
  }
}

// Drops the pictures between a key frame and the target, but never for more than the rest of a pass.
VideoDecodeResult ClockedVideoSource::decodeNextFrame(double target, DecodedFrameSlot& slot, std::string& error) {
  const std::uint64_t startLoop = backend_->loopIndex();
  VideoFrameBackend::DecodedPosition position;
  for (bool skipping = target > 0;; skipping = backend_->loopIndex() <= startLoop) {
    if (const VideoDecodeResult result = backend_->decodeNext(position, &error); result != kFrameDecoded) return result;
    slot.dueFrom = position.seconds + duration_ * position.loop;
    if (!skipping || slot.dueFrom + frameDuration_ >= target) break;
    backend_->discardFrame();
  }
  if (!backend_->takeFrame(slot.frame, &error)) return kDecodeFailed;
  slot.frame.presentationSeconds = slot.dueFrom;
  slot.loop = position.loop;
  return kFrameDecoded;
}

void ClockedVideoSource::queueDecodedFrame(DecodedFrameSlot slot, std::uint64_t generation) {
  const std::lock_guard lock(mutex_);
  if (stopping_ || generation != generation_) return;
  if (std::exchange(seek_.inFlight, false)) seek_.latency = playedSinceSeekLocked();
  const bool showAtOnce = !display_ || displayStale_;
  if (showAtOnce) slot.dueFrom = std::min(slot.dueFrom, seek_.target);
  slot.frame.serial = ++framesQueued_;
  pacing_.Observe(slot.frame.presentationSeconds, slot.loop, generation);
  pending_.push_back(std::move(slot));
  if (showAtOnce) promoteNextFrameLocked();
  changed_.notify_all();
}

void ClockedVideoSource::fail(const std::string& text) {
  {
    const std::lock_guard lock(mutex_);
    if (stopping_) return;
    failure_ = text;
  }
  changed_.notify_all();
  ZLOG_ERROR("video decoding stopped for \"%s\": %s", name_.c_str(), text.c_str());
}

// The clock.

std::uint64_t ClockedVideoSource::loopAt(double seconds) const {
  if (duration_ <= 0) return 0;
  // From the remainder, so that the two agree where a division would round up to the next pass.
  return static_cast<std::uint64_t>(std::min(std::round((seconds - mediaSecondsAt(seconds)) / duration_), 1e18));
}

double ClockedVideoSource::mediaSecondsAt(double seconds) const {
  return duration_ > 0 ? std::fmod(seconds, duration_) : 0;
}

double ClockedVideoSource::backwardSlackSeconds() const { return std::max(2 * frameDuration_, 0.05); }

double ClockedVideoSource::forwardSlackSecondsLocked() const {
  return seek_.latency + std::max(16 * frameDuration_, 1.0);
}

double ClockedVideoSource::playedSinceSeekLocked() const {
  return std::max(rate_, 1.0f) * std::chrono::duration<double>(Clock::now() - seek_.requestedAt).count();
}

bool ClockedVideoSource::seekInFlightCoversLocked() const {
  return seek_.inFlight && seek_.target <= desiredSeconds_ + backwardSlackSeconds() &&
         desiredSeconds_ <= seek_.target + forwardSlackSecondsLocked() + playedSinceSeekLocked();
}

void ClockedVideoSource::requestSeekLocked() {
  pending_.clear();
  ++generation_;
  seek_ = {desiredSeconds_, Clock::now(), true, true, seek_.latency};
  changed_.notify_all();
}

void ClockedVideoSource::seekBackIfBehindLocked(double slack) {
  if (!display_) return;
  // After a seek forwards that is called off, it is the queue that lies ahead, and not the picture on show.
  const bool passed = desiredSeconds_ < display_->dueFrom - slack;
  const bool overshot = desiredSeconds_ < seek_.target - slack;
  if ((!passed && !overshot) || seekInFlightCoversLocked()) return;
  requestSeekLocked();
  displayStale_ = true;
}

// A clock that has stopped at the end of the clip stands within the slack of the next pass.
bool ClockedVideoSource::isDueLocked(const DecodedFrameSlot& slot) const {
  const double slack = slot.loop > loopAt(desiredSeconds_) ? 0 : std::min(0.1 * frameDuration_, 0.001);
  return slot.frame.presentationSeconds <= desiredSeconds_ + slack;
}

void ClockedVideoSource::promoteNextFrameLocked() {
  DecodedFrameSlot& next = pending_.front();
  if (display_ && !displayStale_ && next.loop > display_->loop) loops_ += next.loop - display_->loop;
  display_ = std::move(next);
  displayStale_ = false;
  pending_.pop_front();
  changed_.notify_all();
}

bool ClockedVideoSource::syncPlayback(const VideoPlaybackState& state, std::string* error) {
  if (state.rate < 0) return Fail(error, "negative video playback rates are not supported");
  const std::lock_guard lock(mutex_);
  if (!failure_.empty()) return Fail(error, failure_);
  rate_ = static_cast<float>(PositiveOr(state.rate, 0));
  desiredSeconds_ = std::min(PositiveOr(state.seconds, 0), kLatestSeconds);
  seekBackIfBehindLocked(std::max(8 * frameDuration_, 0.5));
  return true;
}

bool ClockedVideoSource::refreshFrame(std::string* error) {
  const std::lock_guard lock(mutex_);
  if (!opened_) return Fail(error, failure_.empty() ? "video source is not open" : failure_);
  seekBackIfBehindLocked(backwardSlackSeconds());
  const double buffered = (pending_.empty() ? *display_ : pending_.back()).frame.presentationSeconds;
  if (desiredSeconds_ - buffered > forwardSlackSecondsLocked() && !seekInFlightCoversLocked()) requestSeekLocked();
  while (!pending_.empty() && isDueLocked(pending_.front())) promoteNextFrameLocked();
  return true;
}

VideoTextureFrame ClockedVideoSource::currentFrame() const {
  const std::lock_guard lock(mutex_);
  return display_ ? display_->frame : VideoTextureFrame();
}

double ClockedVideoSource::durationSeconds() const {
  const std::lock_guard lock(mutex_);
  return duration_;
}

double ClockedVideoSource::playbackSeconds() const {
  const std::lock_guard lock(mutex_);
  return mediaSecondsAt(desiredSeconds_);
}

std::uint64_t ClockedVideoSource::loopCount() const {
  const std::lock_guard lock(mutex_);
  return loops_;
}

double ClockedVideoSource::frameDurationSeconds() const {
  const std::lock_guard lock(mutex_);
  return opened_ ? pacing_.PeriodSeconds() : 0;
}

VideoSourceStats ClockedVideoSource::sourceStats() const {
  const std::lock_guard lock(mutex_);
  return {sourceId_, framesQueued_, generation_, pacing_.shortestInterval(), pacing_.intervals()};
}

}  // namespace zadaradud::video
