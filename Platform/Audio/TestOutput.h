#pragma once

#include <atomic>
#include <cstddef>
#include <mutex>
#include <vector>

#include "Platform/Audio/Output.h"

namespace speaker {

// While it lives, the system's output is a device without a clock, from which a test pulls by hand on any thread. It
// outlives whoever plays into it.
class HandOutput {
 public:
  HandOutput() {
    replaceSystemOutput([this] { return std::make_unique<Device>(*this); });
  }
  ~HandOutput() { replaceSystemOutput(nullptr); }

  // Silence while the device is stopped.
  std::vector<float> pull(std::size_t frames) {
    std::vector<float> samples(frames * kChannels);
    const std::lock_guard lock(mutex_);
    if (pull_) pull_(samples);
    return samples;
  }
  bool runs() {
    const std::lock_guard lock(mutex_);
    return pull_ != nullptr;
  }

  std::atomic<int> starts = 0;

 private:
  struct Device final : Output {
    explicit Device(HandOutput& owner) : hand(owner) {}
    void start(Pull pull) override {
      const std::lock_guard lock(hand.mutex_);
      hand.pull_ = std::move(pull);
      ++hand.starts;
    }
    void stop() override {
      const std::lock_guard lock(hand.mutex_);
      hand.pull_ = nullptr;
    }
    HandOutput& hand;
  };

  std::mutex mutex_;
  Pull pull_;
};

}  // namespace speaker
