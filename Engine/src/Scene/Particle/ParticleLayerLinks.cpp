#include "Scene/Particle/ParticleLayerLinks.h"

#include <cmath>

#include "Scene/Particle/ParticleMaths.h"

namespace zadaradud {

ParticleCapsule CapsuleOfBox(const Vector3d& halfExtents, const Matrix4d& world) {
  const auto half = [&](int axis) { return std::abs(halfExtents[axis]); };
  const auto longer = [&](int a, int b) { return half(b) > half(a) ? b : a; };
  const int longest = longer(longer(0, 1), 2), second = longer(longest == 0 ? 1 : 0, longest == 2 ? 1 : 2);
  const Matrix3d axes = linalg::Linear(world);
  const Vector3d centre = particle_maths::TranslationOf(world);
  const Vector3d reach = axes.Column(longest) * (half(longest) - half(second));
  return {centre - reach, centre + reach, linalg::Norm(axes.Column(second)) * half(second)};
}

}  // namespace zadaradud
