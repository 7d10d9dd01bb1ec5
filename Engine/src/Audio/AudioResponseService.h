// The sound that the machine plays, handed in by the host and analysed for scenes that move to it.
#pragma once

#include <cstdint>
#include <string>

#include "Audio/AudioSpectrumSnapshot.h"

namespace zadaradud::audio {

// Any thread may call these. One worker for the process analyses; it starts with the first sound and sleeps without
// any.

// One float per frame, at 48000 frames a second. False when they are refused, with the reason in `error` if given.
bool SubmitMonoAudioFrames(std::uint32_t sampleRate, std::uint32_t frameCount, const float* frames, std::string* error);
// Two floats per frame, the left one first.
bool SubmitAudioFrames(std::uint32_t sampleRate, std::uint32_t frameCount, const float* frames, std::string* error);

AudioSpectrumSnapshot CurrentAudioSpectrumSnapshot();

}  // namespace zadaradud::audio
