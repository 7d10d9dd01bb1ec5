// Turns living particles into vertices: sprites, a rope through each instance, or a rope behind each particle.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "Scene/Particle/ParticleInstance.h"
#include "Scene/Particle/Values/OverrideFactor.h"
#include "Scene/Particle/Vertices/ParticleMesh.h"

namespace zadaradud {

// Which frame of its sheet a sprite shows, in runs through the whole sheet.
struct ParticleSheetPlay {
  bool randomFrame = false;
  float runsPerLife = 1;
};

// How the picture lies along a rope.
struct RopeUv {
  float scale = 1;         // how often it is seen; positive
  bool scrolling = false;  // it travels with the particles
  bool smoothing = false;  // it rests while particles come and go
};

// How particles come and go. A rope flows from their source to their end when they keep coming; when all come within a
// short part of their life, it stands or travels as a whole.
struct RopeFlow {
  // The longest life of a particle, in seconds; 0 when the rope doesn't flow.
  double Lifetime() const;

  double rate = 0;      // particles a second
  double emitsFor = 0;  // seconds without a pause
  double lifetime = 0;  // seconds
  std::uint32_t maxCount = 0;
  OverrideFactor rateFactor, lifetimeFactor;
};

struct ParticleRenderScale {
  // Of a rope whose picture follows the age of its particles, or 0.
  double FlowLifetime() const { return uv.smoothing || uv.scrolling ? flow.Lifetime() : 0; }

  ParticleSheetPlay sheet;
  RopeUv uv;
  RopeFlow flow;
  bool fadeAlpha = false, fadeSize = false;  // towards both ends of a trail that scrolls
  float trailFraction = 0;                   // of the time from the last sample to the next
  bool worldSpace = false;                   // positions have their instance's origin in them already
};

using ParticleInstances = std::span<const std::unique_ptr<ParticleInstance>>;

struct WPParticleRawGener {
  // Writes as many pieces as `vertices` has room for, and returns how many there are.
  static std::size_t GenGLData(ParticleInstances instances, const ParticleLayout& layout,
                               const ParticleRenderScale& scale, std::span<float> vertices);
};

}  // namespace zadaradud
