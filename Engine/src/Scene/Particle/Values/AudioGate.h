#pragma once

#include <array>
#include <cstdint>
#include <functional>

#include "Audio/AudioSpectrumSnapshot.h"

namespace zadaradud {

using ParticleAudioSource = std::function<const audio::AudioSpectrumSnapshot&()>;

// Lets an emitter, an initializer or a force follow the music: the loudest of some of the sixteen bands opens it.
struct AudioGate {
  bool Listens() const { return mode >= 1 && mode <= 3; }
  // From 0 to 1. A gate that doesn't listen is open; one without a source, or with numbers that are none, is shut.
  double Level() const;

  std::int64_t mode = 0;  // 1 left, 2 right, 3 both
  std::int32_t bandStart = 0, bandEnd = 1;
  std::array<float, 2> bounds{0.8f, 1};  // where it begins to open, and where it is open
  float exponent = 2;
  ParticleAudioSource source;
};

}  // namespace zadaradud
