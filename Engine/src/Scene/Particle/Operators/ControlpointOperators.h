// Operators that tie particles to control points. Each is a ParticleOperatorOp.
#pragma once

#include <optional>

#include "Scene/Particle/Operators/LifeEnvelope.h"
#include "Scene/Particle/Values/OverrideFactor.h"

namespace zadaradud::particle_op {

// It lives to the end of this step, so that the next one sees it die.
void Delete(Particle& particle);

struct ControlpointAttract {
  void operator()(const ParticleInfo& info) const;

  std::size_t controlpoint;
  double scale, threshold;             // the pull at the point, and how far it reaches
  bool gentle;                         // a step adds no more speed than the distance
  std::optional<double> deleteWithin;  // of the point, anywhere along a particle's last move
  LifeEnvelope envelope;
  OverrideFactor speed;
};

struct ReduceMovementNear {
  void operator()(const ParticleInfo& info) const;

  std::size_t controlpoint;
  particle_maths::Between<double> distance, reduction;
  LifeEnvelope envelope;
};

struct MaintainDistance {
  void operator()(const ParticleInfo& info) const;

  std::size_t controlpoint;
  double distance;
  double strength;  // a second; 0 is at once
  LifeEnvelope envelope;
};

// Particles keep their place along a line whose ends move.
struct MaintainDistanceBetween {
  void operator()(const ParticleInfo& info) const;

  std::size_t start, end;
  LifeEnvelope envelope;
};

}  // namespace zadaradud::particle_op
