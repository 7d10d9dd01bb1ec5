#include "Scene/PlaceCameraNode.h"

#include <cmath>

#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

constexpr double kNothing = 1e-12;  // the squared length of a vector without a direction

Vector3d NormalizedIfAny(const Vector3d& v) { return linalg::SquaredNorm(v) > 0 ? linalg::Normalized(v) : v; }

}  // namespace

void PlaceCameraNode(SceneNode& node, const Vector3d& eye, const Vector3d& center, const Vector3d& up) {
  Vector3d forward = center - eye;
  if (linalg::SquaredNorm(forward) < kNothing) forward = {0, 0, -1};
  forward = NormalizedIfAny(forward);

  Vector3d right = linalg::Cross(forward, linalg::SquaredNorm(up) < kNothing ? Vector3d{0, 1, 0} : up);
  if (linalg::SquaredNorm(right) < kNothing) {
    const Vector3d axis = std::abs(forward.x()) < 0.9 ? Vector3d{1, 0, 0} : Vector3d{0, 1, 0};
    right = axis - forward * linalg::Dot(axis, forward);
  }
  right = NormalizedIfAny(right);

  Matrix3d axes;
  axes.SetColumn(0, right);
  axes.SetColumn(1, NormalizedIfAny(linalg::Cross(right, forward)));
  axes.SetColumn(2, -forward);
  const Vector3d angles = linalg::EulerAngles(axes, 2, 1, 0);

  node.SetTranslate(eye.Cast<float>());
  node.SetScale({1, 1, 1});
  node.SetRotation(Vector3d{angles[2], angles[1], angles[0]}.Cast<float>());
}

}  // namespace zadaradud
