#include "Scene/Uniforms/CameraView.h"

#include "Scene/ProjectionOf.h"

namespace zadaradud {

void CameraView::Turn(const SceneCamera& camera, const Scene& scene, bool windowed) {
  camera_ = &camera;
  windowed_ = windowed;
  projection_ = &ProjectionOf(camera, scene, windowed);
  flat_ = FlatTransform::Of(*projection_);
  eye_ = camera.GetPosition();
}

}  // namespace zadaradud
