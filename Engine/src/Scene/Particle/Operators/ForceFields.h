// Operators that push particles by where they are. Each is a ParticleOperatorOp.
#pragma once

#include <optional>

#include "Scene/Particle/Operators/LifeEnvelope.h"
#include "Scene/Particle/Values/AudioGate.h"
#include "Scene/Particle/Values/OverrideFactor.h"

namespace zadaradud::particle_op {

struct Turbulence {
  void operator()(const ParticleInfo& info) const;

  particle_maths::Between<double> force;
  double timeScale, scale, phaseSpread;
  Vector3d mask;
  LifeEnvelope envelope;
  AudioGate gate;
  OverrideFactor speed, rate;
};

// What both vortices have: a push around an axis, which changes from the inner distance to the outer.
struct Swirl {
  std::size_t controlpoint;
  Vector3d axis;
  bool fromAxis;  // distances count from the axis, not from the centre
  particle_maths::Between<double> distance, force;
  AudioGate gate;
  OverrideFactor speed;
};

struct Vortex {
  void operator()(const ParticleInfo& info) const;

  Swirl swirl;
  Vector3d offset;
};

// Its axis turns with the control point, and it can hold particles on their circles, or draw them to a ring.
struct VortexV2 {
  struct Ring {
    double radius, width, pullDistance, pullForce;
  };

  void operator()(const ParticleInfo& info) const;

  Swirl swirl;
  double centreForce;
  std::optional<Ring> ring;
  LifeEnvelope envelope;
};

// A flock. In each step about 200 particles look at about 200 others, and all the harder the more there are.
struct Boids {
  void operator()(const ParticleInfo& info) const;

  double separationThreshold, neighborThreshold;
  double separationFactor, alignmentFactor, cohesionFactor;
  std::optional<double> maxSpeed;
};

}  // namespace zadaradud::particle_op
