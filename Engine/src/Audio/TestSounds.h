// Sound for tests: made by hand or by ffmpeg, and measured.
#pragma once

#include <cmath>
#include <cstdint>
#include <cstring>
#include <numbers>
#include <span>
#include <string>
#include <thread>
#include <vector>

#include "Audio/SoundManager.h"
#include "Media/TestClips.h"
#include "Platform/Audio/TestOutput.h"

namespace zadaradud::testing {

// An input for ffmpeg, at half of full scale.
inline std::string Tone(double hertz, int rate, double seconds, int channels = 1) {
  return " -f lavfi -i 'aevalsrc=0.5*sin(2*PI*" + std::to_string(hertz) + "*t):c=" + std::to_string(channels) +
         "c:s=" + std::to_string(rate) + ",atrim=end_sample=" + std::to_string(std::lround(seconds * rate)) + "' ";
}

// A WAV file of floats, mono at 48,000 Hz: what comes out is what went in.
inline std::string WavOf(const std::vector<float>& samples) {
  const auto bytes = static_cast<std::uint32_t>(samples.size() * 4);
  const std::uint32_t head[] = {0x46464952, 36 + bytes, 0x45564157, 0x20746d66, 16,   0x00010003,
                                48000,      192000,     0x00200004, 0x61746164, bytes};
  return std::string(reinterpret_cast<const char*>(head), sizeof head)
      .append(reinterpret_cast<const char*>(samples.data()), bytes);
}

inline std::vector<float> FloatsOf(const std::string& bytes) {
  std::vector<float> floats(bytes.size() / 4);
  std::memcpy(floats.data(), bytes.data(), floats.size() * 4);
  return floats;
}

// How strong one frequency is on one side of stereo at 48,000 Hz.
inline double Amplitude(std::span<const float> samples, int side, double hertz) {
  double real = 0, imaginary = 0;
  const std::size_t frames = samples.size() / 2;
  for (std::size_t i = 0; i < frames; ++i) {
    real += samples[2 * i + side] * std::cos(2 * std::numbers::pi * hertz * double(i) / 48000);
    imaginary += samples[2 * i + side] * std::sin(2 * std::numbers::pi * hertz * double(i) / 48000);
  }
  return 2 * std::hypot(real, imaginary) / double(frames);
}

// Pulls as a device would on a machine that always keeps up.
inline std::vector<float> Listen(const audio::SoundManager& manager, speaker::HandOutput& output, std::size_t frames) {
  std::vector<float> heard;
  while (heard.size() < 2 * frames) {
    while (!manager.Ready()) std::this_thread::sleep_for(std::chrono::microseconds(200));
    const std::vector<float> more = output.pull(std::min<std::size_t>(1200, frames - heard.size() / 2));
    heard.insert(heard.end(), more.begin(), more.end());
  }
  return heard;
}

}  // namespace zadaradud::testing
