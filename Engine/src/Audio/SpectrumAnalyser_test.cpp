#include "Audio/SpectrumAnalyser.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

namespace zadaradud::audio {
namespace {

using Moment = std::array<float, SpectrumAnalyser::kWindow>;

Moment Tone(double hertz, double level) {
  Moment samples;
  for (std::size_t i = 0; i < samples.size(); ++i)
    samples[i] = static_cast<float>(level * std::sin(2 * std::numbers::pi * hertz * double(i) / 48000));
  return samples;
}

TEST(SpectrumAnalyser, EveryBandHearsItsToneInDecibelsAndOnItsSide) {
  SpectrumAnalyser analyser;
  AudioSpectrumSnapshot heard;
  for (int band = 0; band < 64; ++band) {
    const double hertz = 20 * std::pow(800, (band + 0.5) / 64);
    for (const auto& [level, strength] : {std::pair{1.0, 1.0}, {0.0316, 0.5}, {0.0005, 0.0}}) {
      analyser.analyse(Tone(hertz, level), {Moment{}}, heard);
      EXPECT_NEAR(heard.bands64.left[band], strength, band < 30 ? 0.1 : 0.025) << band;
      EXPECT_GE(heard.bands16.left[band / 4], heard.bands64.left[band]);
      EXPECT_EQ(heard.bands32.average[band / 2], heard.bands32.left[band / 2] / 2);
      EXPECT_EQ(std::ranges::max(heard.bands64.right), 0);
      if (band < 40) {
        EXPECT_EQ(heard.bands64.left[band + 24], 0) << band;
      }
    }
  }
}

TEST(SpectrumAnalyser, BandsStayInRangeWhateverComesIn) {
  SpectrumAnalyser analyser;
  AudioSpectrumSnapshot heard;
  for (const double level : {3e38, 1e20, std::nan("")}) {
    analyser.analyse(Tone(440, level), Tone(9000, level), heard);
    for (const float band : heard.bands64.average) EXPECT_TRUE(band >= 0 && band <= 1) << level;
  }
}

}  // namespace
}  // namespace zadaradud::audio
