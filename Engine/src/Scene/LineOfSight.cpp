#include "Scene/LineOfSight.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "Scene/SceneCamera.h"

namespace zadaradud {

std::optional<LineOfSight> LookThrough(const SceneCamera& camera, const Vector2d& point) {
  const std::optional<Matrix4d> toWorld = linalg::InverseIfInvertible(camera.GetViewProjectionMatrix());
  if (!toWorld) return std::nullopt;
  const auto at = [&](double depth) {
    const Vector4d p = *toWorld * Vector4d{point.x(), point.y(), depth, 1};
    return Vector3d{p.x() / p.w(), p.y() / p.w(), p.z() / p.w()};
  };
  const Vector3d nearest = at(0), along = at(1) - nearest;
  return linalg::AllFinite(nearest) && linalg::AllFinite(along) ? std::optional(LineOfSight{nearest, along})
                                                                : std::nullopt;
}

// Solves nearest + t * along = origin + across * right + up * top by Cramer's rule. Every layer that listens is asked
// in every frame, so it is written out number by number: vectors go through the stack, which takes four times as long.
std::optional<Vector2d> MeetPlane(const LineOfSight& line, const Matrix4d& m, const Vector3d& moved) {
  const double dx = line.along.x(), dy = line.along.y(), dz = line.along.z();
  const double x = line.nearest.x() - moved.x() - m(0, 3);
  const double y = line.nearest.y() - moved.y() - m(1, 3);
  const double z = line.nearest.z() - moved.z() - m(2, 3);

  const double forAcross[3] = {m(1, 1) * dz - m(2, 1) * dy, m(2, 1) * dx - m(0, 1) * dz, m(0, 1) * dy - m(1, 1) * dx};
  const double forUp[3] = {dy * m(2, 0) - dz * m(1, 0), dz * m(0, 0) - dx * m(2, 0), dx * m(1, 0) - dy * m(0, 0)};
  const double forT[3] = {m(1, 0) * m(2, 1) - m(2, 0) * m(1, 1), m(2, 0) * m(0, 1) - m(0, 0) * m(2, 1),
                          m(0, 0) * m(1, 1) - m(1, 0) * m(0, 1)};
  const double scale = 1 / (m(0, 0) * forAcross[0] + m(1, 0) * forAcross[1] + m(2, 0) * forAcross[2]);
  const double t = -(x * forT[0] + y * forT[1] + z * forT[2]) * scale;
  const double across = (x * forAcross[0] + y * forAcross[1] + z * forAcross[2]) * scale;
  const double up = (x * forUp[0] + y * forUp[1] + z * forUp[2]) * scale;
  if (!(t >= 0 && t <= 1) || !std::isfinite(across) || !std::isfinite(up)) return std::nullopt;
  return Vector2d{across, up};
}

std::optional<LinePart> PartInBox(const LineOfSight& line, const Box& box) {
  LinePart inside{-std::numeric_limits<double>::infinity(), std::numeric_limits<double>::infinity()};
  for (int axis = 0; axis < 3; ++axis) {
    const double start = line.nearest[axis], along = line.along[axis];
    if (along == 0) {
      if (start < box.low[axis] || start > box.high[axis]) return std::nullopt;
      continue;
    }
    const double a = (box.low[axis] - start) / along, b = (box.high[axis] - start) / along;
    inside = {std::max(inside.enters, std::min(a, b)), std::min(inside.leaves, std::max(a, b))};
  }
  return inside.enters <= inside.leaves ? std::optional(inside) : std::nullopt;
}

std::optional<Vector3d> MeetBox(const LineOfSight& line, const Matrix4d& world, const Box& box) {
  const std::optional<Matrix4d> intoThing = linalg::InverseIfInvertible(world);
  if (!intoThing) return std::nullopt;
  const Vector4d nearest = *intoThing * Vector4d{line.nearest.x(), line.nearest.y(), line.nearest.z(), 1};
  const LineOfSight own{{nearest.x(), nearest.y(), nearest.z()}, linalg::Linear(*intoThing) * line.along};
  const std::optional<LinePart> inside = PartInBox(own, box);
  if (!inside || inside->leaves < 0 || inside->enters > 1) return std::nullopt;
  return own.nearest + own.along * std::max(inside->enters, 0.0);
}

}  // namespace zadaradud
