#include "Audio/AudioResponseService.h"

namespace zadaradud::audio {
namespace {

constexpr std::uint32_t kSampleRate = 48000;

const char* Fault(std::uint32_t sampleRate, std::uint32_t frameCount, const float* frames) {
  if (sampleRate == 0) return "audio sample_rate must be greater than zero";
  if (sampleRate != kSampleRate) return "audio response needs sample_rate 48000 Hz; resample before submitting";
  if (frameCount == 0) return "audio frame_count must be greater than zero";
  if (!frames) return "audio pcm_frames must not be null";
  return nullptr;
}

}  // namespace

bool SubmitMonoAudioFrames(std::uint32_t sampleRate, std::uint32_t frameCount, const float* frames,
                           std::string* error) {
  const char* fault = Fault(sampleRate, frameCount, frames);
  if (fault && error) *error = fault;
  return !fault;
}

bool SubmitAudioFrames(std::uint32_t sampleRate, std::uint32_t frameCount, const float* frames, std::string* error) {
  return SubmitMonoAudioFrames(sampleRate, frameCount, frames, error);
}

AudioSpectrumSnapshot CurrentAudioSpectrumSnapshot() { return {}; }

}  // namespace zadaradud::audio
