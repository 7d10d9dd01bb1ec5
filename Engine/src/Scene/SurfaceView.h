// What lies under a point of the surface. Both are told to the scene when a frame begins, so that all that follows the
// pointer in this frame follows it to the same place.
#pragma once

#include <algorithm>

#include "Scene/LineOfSight.h"

namespace zadaradud {

// Where all of the scene's picture lies on the surface. Points are counted in unit squares from the upper left; those
// of a mirrored surface, and of the picture on it, from the upper right.
struct SurfaceView {
  Vector2d origin, size{1, 1};  // of the picture; it may reach past the surface, or leave bars
  bool mirrored = false;

  // From a point as the host counts it.
  Vector2f OnSurface(float x, float y) const { return {mirrored ? 1 - x : x, y}; }
  // Beyond the unit square where a bar shows.
  Vector2d InPicture(const Vector2f& onSurface) const {
    return {(onSurface.x() - origin.x()) / size.x(), (onSurface.y() - origin.y()) / size.y()};
  }

  // The corners of the part of the picture that shows.
  Vector2d ShownFrom() const {
    const Vector2d corner = InPicture({0, 0});
    return {std::max(corner.x(), 0.0), std::max(corner.y(), 0.0)};
  }
  Vector2d ShownTo() const {
    const Vector2d corner = InPicture({1, 1});
    return {std::min(corner.x(), 1.0), std::min(corner.y(), 1.0)};
  }

  friend bool operator==(const SurfaceView&, const SurfaceView&) = default;
};

// The pointer over a scene.
struct ScenePointer {
  Vector2d inPicture;  // from -1 to 1 over all of the picture, y upwards; beyond that over a bar
  LineOfSight line;    // of the camera that shows the flat canvas
  Vector3f inScene;    // on the canvas; in a scene with depth, as far away as what its camera looks at
};

}  // namespace zadaradud
