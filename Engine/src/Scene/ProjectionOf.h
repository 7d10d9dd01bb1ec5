#pragma once

#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"

namespace zadaradud {

// From the world to the camera's picture. In a window, only the part of the picture that the scene frames is drawn.
inline const Matrix4d& ProjectionOf(const SceneCamera& camera, const Scene& scene, bool windowed) {
  return windowed && scene.framed ? camera.GetRasterViewProjectionMatrix(scene.rasterWindow, scene.rasterWindowStamp)
                                  : camera.GetViewProjectionMatrix();
}

// A point of the whole picture, as a point of the part that is drawn; both from 0 to 1, from the upper left.
inline Vector2d InWindow(const Scene& scene, const Vector2d& point) {
  if (!scene.framed) return point;
  const auto& [scaleX, scaleY, shiftX, shiftY] = scene.rasterWindow;
  return {scaleX * (point.x() - 0.5) + (1 + shiftX) / 2, scaleY * (point.y() - 0.5) + (1 - shiftY) / 2};
}

}  // namespace zadaradud
