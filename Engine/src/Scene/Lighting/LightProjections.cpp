#include "Scene/Lighting/LightProjections.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Scene/Lighting/LightFrame.h"
#include "Scene/SceneLight.h"

namespace zadaradud {
namespace {

constexpr double kNoLength = 1e-12;

// Written out: the compiler feeds the loop of linalg::Dot through the stack, and waiting for that took half the time.
double Dot(const Vector3d& a, const Vector3d& b) { return a.x() * b.x() + a.y() * b.y() + a.z() * b.z(); }

Vector3d NormalizedOr(const Vector3d& v, const Vector3d& otherwise) {
  const double length = std::sqrt(Dot(v, v));
  return length > kNoLength ? v * (1 / length) : otherwise;
}

// The view of an eye with these axes; it looks down its negative Z axis.
Matrix4d ViewOf(const Vector3d& eye, const Vector3d& forward, const Vector3d& up) {
  const Vector3d right = linalg::Cross(forward, up);
  return {right.x(),        up.x(),        -forward.x(),      0,  //
          right.y(),        up.y(),        -forward.y(),      0,  //
          right.z(),        up.z(),        -forward.z(),      0,  //
          -Dot(right, eye), -Dot(up, eye), Dot(forward, eye), 1};
}

Matrix4d LookAlong(const Vector3d& eye, const Vector3d& direction, const Vector3d& upHint) {
  const Vector3d forward = NormalizedOr(direction, {0, 0, -1});
  const Vector3d anyUp = std::abs(forward.y()) < 0.9 ? Vector3d{0, 1, 0} : Vector3d{1, 0, 0};
  return ViewOf(eye, forward, NormalizedOr(upHint - Dot(forward, upHint) * forward, anyUp));
}

double FarOf(const SceneLight& light, double nearZ) { return std::max<double>(nearZ + 0.01, light.radius); }

}  // namespace

Matrix4d ReversedPerspective(double fovDegrees, double nearZ, double farZ) {
  Matrix4d m;
  m(0, 0) = m(1, 1) = 1 / std::tan(fovDegrees * std::numbers::pi / 360);
  m(2, 2) = nearZ / (farZ - nearZ);
  m(2, 3) = nearZ * farZ / (farZ - nearZ);
  m(3, 2) = -1;
  return m;
}

Matrix4d WithDepthTurned(Matrix4d projection) {
  for (int column = 0; column < 4; ++column) projection(2, column) = projection(3, column) - projection(2, column);
  return projection;
}

Matrix4d SpotViewProjection(const SceneLight& light, bool flat) {
  constexpr double kNarrowest = 0.01, kWidest = 89.9;
  const double cone = std::min(kWidest, std::max<double>(kNarrowest, light.outerCone));
  const double nearZ = flat ? 1 : 0.05;
  return ReversedPerspective(2 * cone, nearZ, FarOf(light, nearZ)) *
         LookAlong(PositionOf(light), WorldColumn(light, 0), UpOf(light));
}

Matrix4d SceneVolumeProjection(const SceneLight& light, bool flat) {
  return WithDepthTurned(SpotViewProjection(light, flat));
}

Matrix4d ScenePointShadowProjection(const SceneLight& light, bool flat, int quality) {
  const double halfAngle = quality == 1 || quality == 2 ? 47 : quality == 3 ? 46 : 45.6;
  const double nearZ = flat ? 1 : std::max<double>(0.05, light.lightSourceSize);
  return ReversedPerspective(2 * halfAngle, nearZ, FarOf(light, nearZ));
}

Vector4f PointDepthTerms(const Matrix4d& projection) {
  return Vector4d{projection(2, 2), projection(2, 3), projection(3, 2), projection(3, 3)}.Cast<float>();
}

Matrix4d PointFaceView(const SceneLight& light, std::size_t face) {
  struct Face {
    Vector3d forward, up;
  };
  static constexpr Face kFaces[kPointFaces] = {{{1, 0, 0}, {0, 1, 0}}, {{-1, 0, 0}, {0, 1, 0}},
                                               {{0, 1, 0}, {0, 0, 1}}, {{0, -1, 0}, {0, 0, -1}},
                                               {{0, 0, 1}, {0, 1, 0}}, {{0, 0, -1}, {0, 1, 0}}};
  return ViewOf(PositionOf(light), kFaces[face].forward, kFaces[face].up);
}

std::array<Matrix4d, kCascades> CascadeViewProjections(const SceneLight& light, const CascadeViewer& viewer,
                                                       std::uint32_t tileSize, bool flat) {
  constexpr double kSmallest = 0.001;
  const std::array<float, kCascades>& distances = light.cascadeDistances;
  const Vector3d direction = NormalizedOr(WorldColumn(light, 0), {1, 0, 0});
  const Vector3d ahead = viewer.direction - 0.5 * Dot(viewer.direction, direction) * direction;
  const Matrix4d turn = LookAlong({}, direction, UpOf(light));

  std::array<Matrix4d, kCascades> boxes{turn, turn, turn};
  for (std::size_t cascade = 0; cascade < kCascades; ++cascade) {
    const double extent = std::max<double>(kSmallest, distances[cascade]);
    const double depth = std::max({kSmallest, 4.0 * distances[1], cascade == 2 ? 1.5 * distances[2] : 0});
    const double texel = extent / std::max(tileSize, 1u);
    Vector3d center = viewer.position + (extent / 2) * ahead;
    if (flat) center[2] = 0;

    Matrix4d& box = boxes[cascade];
    for (int row = 0; row < 3; ++row) {
      const double shift = -Dot(Vector3d{turn(row, 0), turn(row, 1), turn(row, 2)}, center);
      const double scale = row < 2 ? 2 / extent : 1 / depth;
      for (int column = 0; column < 3; ++column) box(row, column) *= scale;
      box(row, 3) = row < 2 ? std::floor(shift / texel) * texel * scale : shift * scale + 0.5;
    }
  }
  return boxes;
}

}  // namespace zadaradud
