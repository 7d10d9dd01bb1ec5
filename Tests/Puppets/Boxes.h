// Solid boxes for tests: as the meshes of models, and as rays meet them.
#pragma once

#include <limits>

#include "Tests/Puppets/Stage.h"

namespace puppets {

// Its faces are wound against the clock, seen from outside.
inline json BoxMesh(const Vector3d& half, const std::string& material = "solid") {
  json mesh{{"material", "materials/" + material + ".json"}};
  for (int corner = 0; corner < 8; ++corner)
    mesh["positions"].push_back(
        {corner & 1 ? half[0] : -half[0], corner & 2 ? half[1] : -half[1], corner & 4 ? half[2] : -half[2]});
  for (const auto& [a, b, c, d] : std::to_array<std::array<int, 4>>(
           {{4, 5, 7, 6}, {1, 0, 2, 3}, {5, 1, 3, 7}, {0, 4, 6, 2}, {6, 7, 3, 2}, {0, 1, 5, 4}})) {
    mesh["triangles"].push_back({a, b, c});
    mesh["triangles"].push_back({a, c, d});
  }
  return mesh;
}

// How far along the ray it enters a box that is turned about y; infinite when it misses.
inline double DistanceToBox(Vector3d origin, Vector3d direction, const Vector3d& centre, double yaw,
                            const Vector3d& half) {
  constexpr double kNever = std::numeric_limits<double>::infinity();
  const Matrix3d back{std::cos(yaw), 0, std::sin(yaw), 0, 1, 0, -std::sin(yaw), 0, std::cos(yaw)};
  origin = back * (origin - centre);
  direction = back * direction;
  double enters = 0, leaves = kNever;
  for (int axis = 0; axis < 3; ++axis) {
    const double a = (-half[axis] - origin[axis]) / direction[axis], b = (half[axis] - origin[axis]) / direction[axis];
    enters = std::max(enters, std::min(a, b));
    leaves = std::min(leaves, std::max(a, b));
  }
  return enters <= leaves ? enters : kNever;
}

// Has no opinion on pixels that an edge runs through.
inline Expected AwayFromEdges(std::function<Colour(double x, double y)> colourAt) {
  return [colourAt](double x, double y) -> std::optional<Colour> {
    const Colour middle = colourAt(x, y);
    for (const double right : {-0.6, 0.6})
      for (const double up : {-0.6, 0.6})
        if (colourAt(x + right, y + up) != middle) return std::nullopt;
    return middle;
  };
}

}  // namespace puppets
