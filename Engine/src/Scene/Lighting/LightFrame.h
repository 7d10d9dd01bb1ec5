// Where a light stands and where it points. The light has a node.
#pragma once

#include <cmath>
#include <numbers>

#include "Scene/SceneLight.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

inline Vector3d WorldColumn(const SceneLight& light, int column) {
  const Matrix4d& world = light.node->WorldTrans();
  return {world(0, column), world(1, column), world(2, column)};
}

inline Matrix4d TransformOf(const SceneLight& light) {
  Matrix4d place = light.node->WorldTrans();
  for (int i = 0; i < 3; ++i) place(i, 3) += light.aside[i];
  return place;
}

inline Vector3d AxisOf(const SceneLight& light) { return linalg::Normalized(WorldColumn(light, 0)); }
inline Vector3d UpOf(const SceneLight& light) { return WorldColumn(light, 1); }
inline Vector3d PositionOf(const SceneLight& light) { return WorldColumn(light, 3) + light.aside; }

inline float CosOfDegrees(float degrees) { return static_cast<float>(std::cos(degrees * std::numbers::pi / 180)); }

inline Vector4f With(const Vector3f& v, float w) { return {v.x(), v.y(), v.z(), w}; }

}  // namespace zadaradud
