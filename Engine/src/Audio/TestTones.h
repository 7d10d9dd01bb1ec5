// Sound for tests of what follows it.
#pragma once

#include <array>
#include <chrono>
#include <cmath>
#include <numbers>
#include <stdexcept>
#include <thread>

#include "Audio/AudioResponseService.h"
#include "Audio/SpectrumAnalyser.h"
#include "Utils/Testing.h"

namespace zadaradud::testing {

// Hands in a tone of `pitch` times 47 Hz, or silence for 0, until the analysis has heard it and nothing else, and gives
// its bands. They are the same in every run, and stand for a quarter of a second: a slow test may see them fall.
inline std::array<float, 64> HandInTone(int pitch) {
  // It repeats with each step of the analysis, so that all windows are alike.
  std::array<float, audio::SpectrumAnalyser::kWindow> tone;
  for (std::size_t i = 0; i < tone.size(); ++i)
    tone[i] = static_cast<float>(std::sin(2 * std::numbers::pi * pitch * static_cast<double>(i % 1024) / 1024));
  audio::AudioSpectrumSnapshot wanted;
  audio::SpectrumAnalyser().analyse(tone, tone, wanted);
  for (const auto end = std::chrono::steady_clock::now() + Patience(); std::chrono::steady_clock::now() < end;) {
    audio::SubmitMonoAudioFrames(48000, tone.size(), tone.data(), nullptr);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    if (audio::CurrentAudioSpectrumSnapshot().bands64.left == wanted.bands64.left) return wanted.bands64.left;
  }
  throw std::runtime_error("the tone was never heard");
}

}  // namespace zadaradud::testing
