#include <algorithm>
#include <cstdint>
#include <limits>
#include <string>

#include "Api/LastError.h"
#include "Audio/AudioResponseService.h"

using namespace zadaradud;
using namespace zadaradud::api;

namespace {

using Submit = bool (*)(std::uint32_t, std::uint32_t, const float*, std::string*);

int HandIn(Submit submit, std::uint32_t rate, std::uint32_t frames, const float* samples) {
  return Report([&] {
    std::string refusal;
    if (submit(rate, frames, samples, &refusal)) return 0;
    return Fail(refusal.empty() ? "the audio frames were refused" : refusal);
  });
}

// Also for what is no number at all.
float Strength(float band) {
  if (!(band >= 0) || band > std::numeric_limits<float>::max()) return 0;
  return std::min(band, 1.0f);
}

}  // namespace

int tev_audio_submit_mono_frames(uint32_t sample_rate, uint32_t frame_count, const float* samples) {
  return HandIn(audio::SubmitMonoAudioFrames, sample_rate, frame_count, samples);
}

int tev_audio_submit_frames(uint32_t sample_rate, uint32_t frame_count, const float* samples) {
  return HandIn(audio::SubmitAudioFrames, sample_rate, frame_count, samples);
}

int tev_audio_current_spectrum_128(float* bands, size_t capacity, uint64_t* sequence) {
  return Report([&] {
    if (!bands) return Fail("the spectrum buffer is NULL");
    if (capacity < 128) return Fail("the spectrum buffer must hold at least 128 values");
    const audio::AudioSpectrumSnapshot heard = audio::CurrentAudioSpectrumSnapshot();
    bands = std::transform(heard.bands64.left.begin(), heard.bands64.left.end(), bands, Strength);
    std::transform(heard.bands64.right.begin(), heard.bands64.right.end(), bands, Strength);
    if (sequence) *sequence = heard.sequence;
    return 0;
  });
}

int tev_audio_spectrum_is_stereo(void) {
  const audio::AudioSpectrumSnapshot heard = audio::CurrentAudioSpectrumSnapshot();
  return heard.sequence == 0 ? -1 : heard.stereo;
}
