#pragma once

#include <optional>

#include "Utils/Linalg.h"

namespace zadaradud {

class SceneCamera;

// All that a camera shows at one point of its picture lies on this line.
struct LineOfSight {
  Vector3d nearest, along;  // the second leads to the farthest
};

// x and y from -1 to 1 over the camera's picture, y upwards. Nothing for a camera that shows nothing.
std::optional<LineOfSight> LookThrough(const SceneCamera& camera, const Vector2d& point);

// Where the line meets the plane z = 0 of a thing that stands in the world like this, and is drawn so far from there.
// In the thing's own coordinates. Nothing where the line ends before, or runs along the plane.
std::optional<Vector2d> MeetPlane(const LineOfSight& line, const Matrix4d& world, const Vector3d& moved = {});

}  // namespace zadaradud
