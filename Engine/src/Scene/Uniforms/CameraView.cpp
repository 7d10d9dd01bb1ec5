#include "Scene/Uniforms/CameraView.h"

#include "Scene/ProjectionOf.h"

namespace zadaradud {

const SceneCamera& ViewerOf(const SceneCamera& camera, const Scene& scene) {
  const SceneReflection& mirror = scene.reflection;
  // A light's camera has no place of its own, and a composition's stands wherever the composition does.
  const bool ownView = camera.Node() && !camera.compositeCamera;
  const SceneCamera* viewer = ownView ? &camera : scene.mainCamera;
  if (viewer && viewer == mirror.camera.get()) viewer = mirror.sourceCamera;
  return viewer ? *viewer : camera;
}

void CameraView::Turn(const SceneCamera& camera, const Scene& scene, bool windowed) {
  camera_ = &camera;
  windowed_ = windowed;
  projection_ = &ProjectionOf(camera, scene, windowed);
  flat_ = FlatTransform::Of(*projection_);
  eye_ = ViewerOf(camera, scene).GetPosition();
}

}  // namespace zadaradud
