#include "Scene/Uniforms/CameraView.h"

#include "Scene/ProjectionOf.h"

namespace zadaradud {
namespace {

// Whose parallax a camera shows: things cast their shadows, and are mirrored, from where the viewer sees them.
const SceneCamera& ViewerOf(const SceneCamera& camera, const Scene& scene) {
  const SceneReflection& mirror = scene.reflection;
  const SceneCamera* viewer = camera.Node() ? &camera : scene.mainCamera;  // a light's camera has no place of its own
  if (viewer && viewer == mirror.camera.get()) viewer = mirror.sourceCamera;
  return viewer ? *viewer : camera;
}

}  // namespace

void CameraView::Turn(const SceneCamera& camera, const Scene& scene, bool windowed) {
  camera_ = &camera;
  windowed_ = windowed;
  projection_ = &ProjectionOf(camera, scene, windowed);
  flat_ = FlatTransform::Of(*projection_);
  eye_ = ViewerOf(camera, scene).GetPosition();
}

}  // namespace zadaradud
