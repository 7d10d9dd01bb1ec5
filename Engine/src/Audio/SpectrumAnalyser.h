#pragma once

#include <array>
#include <cstddef>
#include <span>

#include "Audio/AudioSpectrumSnapshot.h"

struct AVTXContext;

namespace zadaradud::audio {

// Turns a moment of sound at 48,000 frames a second into 64 bands, spaced by pitch from 20 Hz to 16 kHz. A band is 0 at
// -60 dB and 1 for a tone at full scale, even in decibels between, and finite whatever comes in. Allocates nothing.
class SpectrumAnalyser {
 public:
  static constexpr std::size_t kWindow = 2048;
  using Samples = std::span<const float, kWindow>;

  SpectrumAnalyser();
  ~SpectrumAnalyser();
  SpectrumAnalyser(const SpectrumAnalyser&) = delete;
  SpectrumAnalyser& operator=(const SpectrumAnalyser&) = delete;

  // Writes the nine sets of bands and leaves the rest alone.
  void analyse(Samples left, Samples right, AudioSpectrumSnapshot& out);

 private:
  void analyseSide(Samples samples, std::array<float, 64>& bands);

  struct Bins {
    std::size_t first, end;
  };
  std::array<Bins, 64> bins_;
  std::array<float, kWindow> window_;
  alignas(64) std::array<float, kWindow + 16> windowed_{};
  alignas(64) std::array<float, kWindow + 16> spectrum_{};  // a real and an imaginary part for each bin
  AVTXContext* context_ = nullptr;
  void (*transform_)(AVTXContext*, void* out, void* in, std::ptrdiff_t stride) = nullptr;
};

}  // namespace zadaradud::audio
