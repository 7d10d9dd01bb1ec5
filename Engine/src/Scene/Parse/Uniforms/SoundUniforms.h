#pragma once

#include "Scene/Parse/Uniforms/UniformDraw.h"

namespace zadaradud {

namespace audio {
struct AudioSpectrumSnapshot;
}

// The uniforms that carry what the machine plays.
inline constexpr WPUniformInfo kSoundUniforms{BuiltIn::AudioSpectrum16Left, BuiltIn::AudioSpectrum16Right,
                                              BuiltIn::AudioSpectrum32Left, BuiltIn::AudioSpectrum32Right,
                                              BuiltIn::AudioSpectrum64Left, BuiltIn::AudioSpectrum64Right};

// Shaders keep an array of floats as one of vectors, so each band takes four floats.
void SendSound(const UniformDraw& draw, const audio::AudioSpectrumSnapshot& sound);

// Of the bands that the shader reads.
std::uint64_t SoundStateHash(const WPUniformInfo& info, const audio::AudioSpectrumSnapshot& sound);

}  // namespace zadaradud
