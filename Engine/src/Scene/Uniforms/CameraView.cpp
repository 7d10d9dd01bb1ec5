#include "Scene/Uniforms/CameraView.h"

#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"

namespace zadaradud {

const Matrix4d& ProjectionOf(const SceneCamera& camera, const Scene& scene, bool windowed) {
  return windowed && scene.framed ? camera.GetRasterViewProjectionMatrix(scene.rasterWindow, scene.rasterWindowStamp)
                                  : camera.GetViewProjectionMatrix();
}

void CameraView::LookThrough(const SceneCamera& camera, const Scene& scene, bool windowed) {
  if (drawing_ && camera_ == &camera && windowed_ == windowed) return;
  camera_ = &camera;
  windowed_ = windowed;
  projection_ = &ProjectionOf(camera, scene, windowed);
  eye_ = camera.GetPosition();
}

}  // namespace zadaradud
