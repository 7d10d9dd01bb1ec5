#pragma once

#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"

namespace zadaradud {

// From the world to the camera's picture. In a window, only the part of the picture that the scene frames is drawn.
inline const Matrix4d& ProjectionOf(const SceneCamera& camera, const Scene& scene, bool windowed) {
  return windowed && scene.framed ? camera.GetRasterViewProjectionMatrix(scene.rasterWindow, scene.rasterWindowStamp)
                                  : camera.GetViewProjectionMatrix();
}

}  // namespace zadaradud
