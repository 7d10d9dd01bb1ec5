// Operators that move and colour each particle by itself. Each is a ParticleOperatorOp.
#pragma once

#include "Scene/Particle/Operators/LifeEnvelope.h"
#include "Scene/Particle/Values/Inherit.h"
#include "Scene/Particle/Values/OverrideFactor.h"
#include "Scene/Particle/Values/ParticleRemap.h"

namespace zadaradud::particle_op {

using particle_maths::Between;

struct Movement {
  void operator()(const ParticleInfo& info) const;

  Vector3d gravity;
  double drag;
  bool gravityOfWorld;  // it doesn't turn with the layer
  OverrideFactor speed;
};

struct AngularMovement {
  void operator()(const ParticleInfo& info) const;

  Vector3d force;
  double drag;
  LifeEnvelope envelope;
  OverrideFactor speed;
};

struct CapVelocity {
  void operator()(const ParticleInfo& info) const;

  double maxSpeed;
  LifeEnvelope envelope;
};

// Each particle has its own place in the three ranges.
struct Oscillation {
  Between<double> frequency, scale, phase;
  LifeEnvelope envelope;
};

struct OscillateNumber {
  void operator()(const ParticleInfo& info) const;

  float Particle::*field;
  Oscillation wave;
};

struct OscillatePosition {
  void operator()(const ParticleInfo& info) const;

  Oscillation wave;
  Vector3d mask;
  OverrideFactor speed;
};

struct InheritFromEvent {
  void operator()(const ParticleInfo& info) const;

  Inheritance what;
  LifeEnvelope envelope;
};

struct RemapValue {
  void operator()(const ParticleInfo& info) const;

  ParticleRemap::Config config;
  LifeEnvelope envelope;
};

}  // namespace zadaradud::particle_op
