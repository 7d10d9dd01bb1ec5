#include "Scene/Uniforms/CameraView.h"

#include "Scene/ProjectionOf.h"

namespace zadaradud {

void CameraView::LookThrough(const SceneCamera& camera, const Scene& scene, bool windowed) {
  if (drawing_ && camera_ == &camera && windowed_ == windowed) return;
  camera_ = &camera;
  windowed_ = windowed;
  projection_ = &ProjectionOf(camera, scene, windowed);
  eye_ = camera.GetPosition();
}

}  // namespace zadaradud
