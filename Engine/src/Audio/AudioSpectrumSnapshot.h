#pragma once

#include <array>
#include <cstdint>

namespace zadaradud::audio {

// What the machine plays at one moment, as the strength of its frequency bands from low to high.
struct AudioSpectrumSnapshot {
  template <std::size_t N>
  struct Bands {
    std::array<float, N> left{}, right{}, average{};
  };

  std::uint64_t sequence = 0;  // 0 until the first analysis
  std::uint32_t sampleRate = 48000;
  std::uint32_t lastRate = 0;
  std::uint64_t totalFrames = 0;  // handed in so far
  bool stereo = false;
  Bands<64> bands64;
  Bands<32> bands32;
  Bands<16> bands16;
};

}  // namespace zadaradud::audio
