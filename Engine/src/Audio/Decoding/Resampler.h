#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "Audio/Decoding/PcmDecoder.h"

struct SwrContext;

namespace zadaradud::sound {

// Brings samples to another rate and number of channels, as interleaved floats. Mono goes to both sides at its full
// level; more channels are mixed down. It holds a few frames back, and goes on without a seam while its input's format
// stays.
class Resampler {
 public:
  explicit Resampler(PcmFormat output) : output_(output) {}
  ~Resampler() { reset(); }
  Resampler(const Resampler&) = delete;
  Resampler& operator=(const Resampler&) = delete;

  // These append to `out`. False for a format that cannot be converted.
  bool convert(PcmFormat input, const float* interleaved, std::size_t frames, std::vector<float>& out);
  bool convert(PcmFormat input, int libavSampleFormat, const std::uint8_t* const* planes, std::size_t frames,
               std::vector<float>& out);
  void flush(std::vector<float>& out);

  std::size_t heldBack() const;  // frames of output
  void reset();

 private:
  bool open(PcmFormat input, int sampleFormat);
  bool run(const std::uint8_t* const* planes, std::size_t frames, std::vector<float>& out);

  const PcmFormat output_;
  PcmFormat input_;
  int sampleFormat_ = 0;
  SwrContext* context_ = nullptr;
};

}  // namespace zadaradud::sound
