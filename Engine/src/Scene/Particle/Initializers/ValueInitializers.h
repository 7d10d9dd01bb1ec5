// Initializers of a particle's own numbers and colours. Each is a ParticleInitOp. The emitter takes the colour, alpha
// and size that they leave as the initial ones.
#pragma once

#include <cstdint>
#include <vector>

#include "Scene/Particle/ParticleInfo.h"
#include "Scene/Particle/ParticleMaths.h"
#include "Scene/Particle/Values/OverrideTint.h"

namespace zadaradud::particle_init {

using particle_maths::Between;

// An exponent above 1 draws towards the lower bound.
double Draw(const Between<double>& range, double exponent = 1);
Vector3d Draw(const Between<Vector3d>& range, double exponent = 1);  // each axis by itself

struct RandomLifetime {
  void operator()(Particle& particle, const ParticleSpawnContext&) const;

  Between<double> range;
  double exponent;
  OverrideFactor factor;
};

// Multiplies size or alpha.
struct RandomFactor {
  void operator()(Particle& particle, const ParticleSpawnContext&) const;

  float Particle::*field;
  Between<double> range;
  double exponent;
};

// Adds to rotation, spin or velocity; a velocity turns with the emitter.
struct RandomVector {
  void operator()(Particle& particle, const ParticleSpawnContext& context) const;

  Vector3f Particle::*field;
  Between<Vector3d> range;
  double exponent;
};

// The three that follow multiply the colour.
struct RandomColour {
  void operator()(Particle& particle, const ParticleSpawnContext&) const;

  Between<Vector3d> range;  // one draw for all three channels
  double exponent;
  OverrideTint tint;
};

struct RandomHsvColour {
  void operator()(Particle& particle, const ParticleSpawnContext&) const;

  Between<double> hue, saturation, value;
  std::int32_t hueSteps;
  OverrideTint tint;
};

struct ColourFromList {
  void operator()(Particle& particle, const ParticleSpawnContext&) const;

  std::vector<Vector3d> colours;  // never empty; the first takes on the tint's colour
  Vector3d noise;                 // of hue, saturation and value
  OverrideTint tint;
};

// The layer's changes. Always the last.
struct ApplyOverride {
  void operator()(Particle& particle, const ParticleSpawnContext&) const;

  SharedParticleOverride record;
  OverrideFactor size, speed;
  bool fileHasColour;  // without one, the layer's colour is the particles'
  bool applyColor;
  bool legacyVersion;  // old scenes multiply by the colour as well as shifting towards it
  OverrideTint tint;
};

}  // namespace zadaradud::particle_init
