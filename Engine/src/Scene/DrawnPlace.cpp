#include "Scene/DrawnPlace.h"

#include <string>

#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"

namespace zadaradud {
namespace {

// As a flat view along the Z axis sees it. The third axis stays, so that there is a way back.
Matrix4d Flattened(Matrix4d m) {
  for (const int column : {0, 1, 3}) m(2, column) = 0;
  m.SetColumn(2, {0, 0, 1, 0});
  return m;
}

}  // namespace

DrawnPlace DrawnPlaceOf(const Scene& scene, const SceneNode& layer) {
  if (const SceneNode* const whole = CompositionAround(scene, layer)) {
    DrawnPlace place = DrawnPlaceOf(scene, *whole);
    place.matrix = place.matrix * Flattened(linalg::Inverse(whole->ShownTrans()) * layer.ShownTrans());
    return place;
  }
  return PlaceBeforeBackground(scene, layer);
}

DrawnPlace PlaceBeforeBackground(const Scene& scene, const SceneNode& layer) {
  if (const SceneNode* const whole = CompositionAround(scene, layer))
    return {layer.ShownTrans(), scene.FindCamera(whole->camera)};
  DrawnPlace place{layer.WorldTrans(), CameraShowing(scene, layer)};
  const Vector3d aside = DrawnAside(scene, layer);
  for (int i = 0; i < 3; ++i) place.matrix(i, 3) += aside[i];
  return place;
}

const SceneCamera* CameraShowing(const Scene& scene, const SceneNode& layer) {
  const std::string* name = &layer.camera;
  const SceneCamera* const own = name->empty() ? nullptr : scene.FindCamera(*name);
  if (own && own->effectLayer) name = &own->effectLayer->finalCamera;
  return name->empty() ? scene.mainCamera : name == &layer.camera ? own : scene.FindCamera(*name);
}

bool IsComposition(const Scene& scene, const SceneNode& node) {
  const SceneCamera* const camera = node.camera.empty() ? nullptr : scene.FindCamera(node.camera);
  return camera && camera->effectLayer && camera->compositeCamera && camera->Node().get() == &node;
}

const SceneNode* CompositionAround(const Scene& scene, const SceneNode& layer) {
  const SceneNode* above = layer.Parent();
  while (above && !(IsComposition(scene, *above) && !scene.FindCamera(above->camera)->keepDrawCamera))
    above = above->Parent();
  return above;
}

}  // namespace zadaradud
