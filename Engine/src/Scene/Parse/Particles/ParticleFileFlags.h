#pragma once

#include <cstdint>

namespace zadaradud {

// The "flags" of a particle file.
enum ParticleFileFlag : std::uint32_t {
  kParticlesInWorld = 0x01,
  kParticlesWithoutFrameBlending = 0x02,
  kParticlesInPerspective = 0x04,
  // What a layer may not change.
  kParticlesKeepColour = 0x08,
  kParticlesKeepSpeed = 0x10,
  kParticlesKeepCount = 0x20,
  kParticlesKeepLifetime = 0x40,
  kParticlesKeepSize = 0x80,
};

}  // namespace zadaradud
