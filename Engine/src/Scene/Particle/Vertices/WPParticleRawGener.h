// Turns living particles into vertices: sprites, a rope through each instance, or a rope behind each particle.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "Scene/Particle/ParticleInstance.h"
#include "Scene/Particle/Vertices/ParticleMesh.h"

namespace zadaradud {

// Which frame of its sheet a sprite shows, in runs through the whole sheet.
struct ParticleSheetPlay {
  bool randomFrame = false;
  float runsPerLife = 1;
};

// How the picture lies along a rope.
struct RopeUv {
  float scale = 1;         // how often it repeats; positive
  bool scrolling = false;  // it travels with the particles
  bool smoothing = false;  // it keeps its length while particles come and go
};

struct ParticleRenderScale {
  ParticleSheetPlay sheet;
  RopeUv uv;
  float emitRate = 0, meanLifetime = 0;      // by which a rope's full length is foreseen
  bool fadeAlpha = false, fadeSize = false;  // towards both ends of a trail that scrolls
  float trailFraction = 0;                   // of the time from the last sample to the next
  std::uint32_t frameRate = 0;
  bool worldSpace = false;  // positions have their instance's origin in them already
};

using ParticleInstances = std::span<const std::unique_ptr<ParticleInstance>>;

struct WPParticleRawGener {
  // Writes as many pieces as `vertices` has room for, and returns how many there are.
  static std::size_t GenGLData(ParticleInstances instances, const ParticleLayout& layout,
                               const ParticleRenderScale& scale, std::span<float> vertices);
};

}  // namespace zadaradud
