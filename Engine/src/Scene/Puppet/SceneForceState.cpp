#include "Scene/Puppet/SceneForceState.h"

#include <algorithm>
#include <cmath>

#include "Scene/Particle/ParticleNoise.h"

namespace zadaradud {

Vector3f SceneForceState::WindAt(float x, float t) const {
  if (!windEnabled || !std::isfinite(x) || !std::isfinite(t) || !(windSpan > 0) || std::isinf(windSpan)) return {};
  constexpr float kGustsAcross = 10;
  const float across = x / windSpan * kGustsAcross;
  if (!std::isfinite(across)) return {};
  return windDirection * windStrength * std::max(0.0f, ParticleNoise::Simplex2(t, across));
}

}  // namespace zadaradud
