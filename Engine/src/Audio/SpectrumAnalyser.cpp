#include "Audio/SpectrumAnalyser.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <numbers>

extern "C" {
#include <libavutil/tx.h>
}

namespace zadaradud::audio {
namespace {

constexpr double kLowest = 20, kHighest = 16000, kHertzPerBin = 48000.0 / SpectrumAnalyser::kWindow;

double BinAt(double band) { return kLowest * std::pow(kHighest / kLowest, band / 64) / kHertzPerBin; }

template <std::size_t N>
void Average(AudioSpectrumSnapshot::Bands<N>& bands) {
  for (std::size_t i = 0; i < N; ++i) bands.average[i] = (bands.left[i] + bands.right[i]) / 2;
}

template <std::size_t N>
void Halve(const AudioSpectrumSnapshot::Bands<2 * N>& fine, AudioSpectrumSnapshot::Bands<N>& coarse) {
  for (std::size_t i = 0; i < N; ++i) {
    coarse.left[i] = std::max(fine.left[2 * i], fine.left[2 * i + 1]);
    coarse.right[i] = std::max(fine.right[2 * i], fine.right[2 * i + 1]);
  }
  Average(coarse);
}

}  // namespace

SpectrumAnalyser::SpectrumAnalyser() {
  // Hann's window, scaled so that a tone's bin holds its amplitude.
  for (std::size_t i = 0; i < kWindow; ++i)
    window_[i] = static_cast<float>((1 - std::cos(2 * std::numbers::pi * double(i) / kWindow)) * 2 / kWindow);
  for (int band = 0; band < 64; ++band) {
    // The lowest bands are narrower than a bin: they take the one that they lie in.
    const auto first = static_cast<std::size_t>(std::lround(BinAt(band)));
    bins_[band] = {first, std::max(first + 1, static_cast<std::size_t>(std::lround(BinAt(band + 1))))};
  }
  const float scale = 1;
  if (av_tx_init(&context_, &transform_, AV_TX_FLOAT_RDFT, 0, kWindow, &scale, 0) < 0) throw std::bad_alloc();
}

SpectrumAnalyser::~SpectrumAnalyser() { av_tx_uninit(&context_); }

void SpectrumAnalyser::analyse(Samples left, Samples right, AudioSpectrumSnapshot& out) {
  analyseSide(left, out.bands64.left);
  analyseSide(right, out.bands64.right);
  Average(out.bands64);
  Halve(out.bands64, out.bands32);
  Halve(out.bands32, out.bands16);
}

void SpectrumAnalyser::analyseSide(Samples samples, std::array<float, 64>& bands) {
  for (std::size_t i = 0; i < kWindow; ++i) windowed_[i] = samples[i] * window_[i];
  transform_(context_, spectrum_.data(), windowed_.data(), sizeof(float));
  for (std::size_t band = 0; band < bands.size(); ++band) {
    float power = 0;  // stays so beside what is no number
    for (std::size_t bin = bins_[band].first; bin < bins_[band].end; ++bin)
      power =
          std::max(power, spectrum_[2 * bin] * spectrum_[2 * bin] + spectrum_[2 * bin + 1] * spectrum_[2 * bin + 1]);
    constexpr float kPerOctave = std::numbers::ln2_v<float> / std::numbers::ln10_v<float> / 6;
    bands[band] = power <= 1e-6f ? 0 : std::clamp(1 + std::log2(power) * kPerOctave, 0.0f, 1.0f);
  }
}

}  // namespace zadaradud::audio
