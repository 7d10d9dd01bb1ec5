// Initializers that place a new particle or set it going. Each is a ParticleInitOp.
#pragma once

#include <cstdint>

#include "Scene/Particle/Initializers/ValueInitializers.h"
#include "Scene/Particle/Values/AudioGate.h"

namespace zadaradud::particle_init {

// A stream that sways: `forward`, turned about `axis` by a noise of the time.
struct TurbulentVelocity {
  void operator()(Particle& particle, const ParticleSpawnContext& context) const;

  double scale, timeScale, offset;
  Between<double> speed, phase;
  Vector3d forward, axis;  // of length 1
  AudioGate gate;          // widens the phase
  OverrideFactor rate;
};

struct ControlpointVelocity {
  void operator()(Particle& particle, const ParticleSpawnContext& context) const;

  std::size_t controlpoint;
  Between<double> share;
};

struct NoiseOffset {
  void operator()(Particle& particle, const ParticleSpawnContext& context) const;

  Vector3d reach;
  double scale, timeScale;
  std::int32_t octaves;
  Vector3d sign;  // an axis with one keeps to that side
};

// Steps from 0 to 1, one step for each particle.
struct Sequence {
  enum class AtEnd { Wrap, Restart, Mirror };

  // Where it stands, before it moves on.
  double Next(SequencePlace& place) const;

  double step;
  AtEnd atEnd;
  Between<double> bounds;  // what 0 and 1 stand for
};

// Turns each particle to the next place on a circle.
struct SequenceAroundControlpoint {
  void operator()(Particle& particle, const ParticleSpawnContext& context, SequencePlace& place) const;

  Sequence sequence;
  std::size_t controlpoint;
  Vector3d axis;
  Between<Vector3d> speed;  // along the circle, outwards, along the axis
};

// Moves each particle to the next place on a line, as far aside as it was born from its emitter's control point. The
// switches make something grow from its ends to its middle.
struct SequenceBetweenControlpoints {
  void operator()(Particle& particle, const ParticleSpawnContext& context, SequencePlace& place) const;

  Sequence sequence;
  std::size_t start, end;
  bool tapersOffset, tapersVelocity;
  double sizeReduction;
  Vector3d arc;  // at the middle, in lengths of the line
};

}  // namespace zadaradud::particle_init
