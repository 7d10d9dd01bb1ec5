// Where sound leaves the machine: 48,000 frames a second, each of two floats, the left one first.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>

namespace speaker {

inline constexpr std::uint32_t kRate = 48000, kChannels = 2;

// Adds sound to a buffer of silence. Called on the device's own thread, which must not be kept waiting.
using Pull = std::function<void(std::span<float> samples)>;

// Started and stopped by one thread at a time.
class Output {
 public:
  virtual ~Output() = default;
  virtual void start(Pull pull) = 0;  // on a machine without sound nobody pulls, and nobody complains
  virtual void stop() = 0;            // when it returns, the last pull has ended
};

// PulseAudio, or else ALSA. It holds the device only between start and stop.
std::unique_ptr<Output> makeSystemOutput();

// For tests: what makeSystemOutput gives from now on. Null brings the real one back.
void replaceSystemOutput(std::function<std::unique_ptr<Output>()> make);

}  // namespace speaker
