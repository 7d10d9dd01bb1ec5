#include "Audio/AudioResponseService.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <thread>

#include "Audio/SpectrumAnalyser.h"
#include "Platform/Dispatch/Threads.h"

namespace zadaradud::audio {
namespace {

constexpr std::uint32_t kSampleRate = 48000;
constexpr std::size_t kWindow = SpectrumAnalyser::kWindow, kStep = 1024, kQueue = 16384;
constexpr std::chrono::milliseconds kPatience{250};  // for more sound, before the bands fall

class Service {
 public:
  ~Service() {
    {
      const std::lock_guard lock(mutex_);
      quit_ = true;
    }
    arrived_.notify_one();
    if (worker_.joinable()) worker_.join();
  }

  void submit(const float* frames, std::size_t count, std::size_t channels) {
    const auto sane = [](float sample) { return std::isfinite(sample) ? sample : 0; };
    const std::lock_guard lock(mutex_);
    // The analyser is made here: where its library is missing, the caller hears of it and the process lives on.
    if (!worker_.joinable())
      worker_ = std::thread([this, analyser = std::make_unique<SpectrumAnalyser>()] { run(*analyser); });
    for (std::size_t i = count - std::min(count, kQueue); i < count; ++i)
      queue_[written_++ % kQueue] = {sane(frames[i * channels]), sane(frames[i * channels + channels - 1])};
    if (written_ - read_ > kQueue) read_ = written_ - kQueue;
    snapshot_.totalFrames += count;
    snapshot_.lastRate = kSampleRate;
    snapshot_.stereo = channels == 2;
    if (hasStep()) arrived_.notify_one();
  }

  AudioSpectrumSnapshot snapshot() {
    const std::lock_guard lock(mutex_);
    return snapshot_;
  }

 private:
  bool hasStep() const { return written_ - read_ >= kStep; }

  void run(SpectrumAnalyser& analyser) {
    dispatch::setThreadName("audio response");
    const auto hasWork = [this] { return quit_ || hasStep(); };
    AudioSpectrumSnapshot heard;
    std::unique_lock lock(mutex_);
    for (arrived_.wait(lock, hasWork); !quit_;) {
      takeStep();
      lock.unlock();
      analyser.analyse(left_, right_, heard);
      lock.lock();
      publish(heard);
      if (arrived_.wait_for(lock, kPatience, hasWork)) continue;
      left_ = right_ = {};
      read_ = written_;
      publish({});
      arrived_.wait(lock, hasWork);
    }
  }

  void takeStep() {
    std::shift_left(left_.begin(), left_.end(), kStep);
    std::shift_left(right_.begin(), right_.end(), kStep);
    for (std::size_t i = kWindow - kStep; i < kWindow; ++i, ++read_) {
      left_[i] = queue_[read_ % kQueue][0];
      right_[i] = queue_[read_ % kQueue][1];
    }
  }

  void publish(const AudioSpectrumSnapshot& heard) {
    ++snapshot_.sequence;
    snapshot_.bands64 = heard.bands64;
    snapshot_.bands32 = heard.bands32;
    snapshot_.bands16 = heard.bands16;
  }

  std::mutex mutex_;
  std::condition_variable arrived_;
  std::array<std::array<float, 2>, kQueue> queue_;
  std::uint64_t written_ = 0, read_ = 0;
  AudioSpectrumSnapshot snapshot_;
  bool quit_ = false;
  std::array<float, kWindow> left_{}, right_{};  // the worker's
  std::thread worker_;
};

Service& TheService() {
  static Service service;
  return service;
}

const char* Fault(std::uint32_t sampleRate, std::uint32_t frameCount, const float* frames) {
  if (sampleRate == 0) return "audio sample_rate must be greater than zero";
  if (sampleRate != kSampleRate) return "audio response needs sample_rate 48000 Hz; resample before submitting";
  if (frameCount == 0) return "audio frame_count must be greater than zero";
  if (!frames) return "audio pcm_frames must not be null";
  return nullptr;
}

bool Submit(std::uint32_t sampleRate, std::uint32_t frameCount, const float* frames, std::size_t channels,
            std::string* error) {
  const char* fault = Fault(sampleRate, frameCount, frames);
  if (fault && error) *error = fault;
  if (!fault) TheService().submit(frames, frameCount, channels);
  return !fault;
}

}  // namespace

bool SubmitMonoAudioFrames(std::uint32_t sampleRate, std::uint32_t frameCount, const float* frames,
                           std::string* error) {
  return Submit(sampleRate, frameCount, frames, 1, error);
}

bool SubmitAudioFrames(std::uint32_t sampleRate, std::uint32_t frameCount, const float* frames, std::string* error) {
  return Submit(sampleRate, frameCount, frames, 2, error);
}

AudioSpectrumSnapshot CurrentAudioSpectrumSnapshot() { return TheService().snapshot(); }

}  // namespace zadaradud::audio
