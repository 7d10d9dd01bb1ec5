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

struct Box {
  Vector3d low, high;
};

// The part of the line that lies in the box, as shares of its way; also before its beginning and past its end.
struct LinePart {
  double enters, leaves;
};
std::optional<LinePart> PartInBox(const LineOfSight& line, const Box& box);

// Where the line first meets the box of a thing that stands in the world like this, in the thing's own coordinates.
std::optional<Vector3d> MeetBox(const LineOfSight& line, const Matrix4d& world, const Box& box);

}  // namespace zadaradud
