// Operators that multiply alpha, size or colour by a curve over the life. Nearly every file has several in a row, and
// those share one pass over the particles.
#pragma once

#include <optional>
#include <vector>

#include "Scene/Particle/ParticleInfo.h"
#include "Scene/Particle/ParticleMaths.h"
#include "Scene/Particle/Values/OverrideTint.h"

namespace zadaradud::particle_op {

struct AlphaFade {
  float fadeInTime, fadeOutTime;  // shares of the life: where the one ends and the other begins
};

// A value that changes between two shares of the life.
struct NumberChange {
  particle_maths::Between<double> time, value;
  OverrideFactor factor;
};

struct ColourChange {
  particle_maths::Between<double> time;
  particle_maths::Between<Vector3d> colour;
  OverrideTint tint;
};

// A ParticleOperatorOp. It goes over dead particles too, whose children may still inherit from them.
struct LifeCurves {
  void operator()(const ParticleInfo& info) const;

  std::optional<AlphaFade> fade;
  std::optional<NumberChange> alpha, size;
  std::optional<ColourChange> colour;
};

// Curves join those just before them where there is room; any other operator is added as it is.
void AppendOperator(std::vector<ParticleOperatorOp>& operators, ParticleOperatorOp op);

}  // namespace zadaradud::particle_op
