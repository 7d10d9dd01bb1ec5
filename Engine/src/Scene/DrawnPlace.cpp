#include "Scene/DrawnPlace.h"

#include <string>

#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"

namespace zadaradud {
namespace {

// What leads from the layer, which covers the screen, to the part of a plane that is seen there.
Matrix4d ToPlaneBehind(const Scene& scene, const SceneNode& layer, const DrawnPlace& plane) {
  const SceneCamera* const screen = scene.FindCamera(kScreenCamera);
  if (!screen || !plane.camera) return Matrix4d::Identity();
  const Matrix4d shown = Flattened(plane.camera->GetViewProjectionMatrix() * plane.matrix);
  return linalg::Inverse(shown) * Flattened(screen->GetViewProjectionMatrix() * layer.ShownTrans());
}

}  // namespace

DrawnPlace DrawnPlaceOf(const Scene& scene, const SceneNode& layer) {
  if (const SceneNode* const whole = CompositionAround(scene, layer)) {
    DrawnPlace place = DrawnPlaceOf(scene, *whole);
    place.matrix =
        place.matrix * (CoversScreen(layer) ? ToPlaneBehind(scene, layer, place)
                                            : Flattened(linalg::Inverse(whole->ShownTrans()) * layer.ShownTrans()));
    return place;
  }
  return PlaceBeforeBackground(scene, layer);
}

DrawnPlace PlaceBeforeBackground(const Scene& scene, const SceneNode& layer) {
  if (const SceneNode* const whole = CompositionAround(scene, layer))
    return {PlaceInComposition(scene, layer, *whole), scene.FindCamera(whole->camera)};
  DrawnPlace place{layer.WorldTrans(), CameraShowing(scene, layer)};
  const Vector3d aside = DrawnAside(scene, layer);
  for (int i = 0; i < 3; ++i) place.matrix(i, 3) += aside[i];
  return place;
}

Matrix4d PlaceInWorld(const Scene& scene, const SceneNode& layer) {
  if (!CoversScreen(layer) || !scene.mainCamera) return layer.WorldTrans();
  DrawnPlace canvas{Matrix4d::Identity(), scene.mainCamera};
  if (const double distance = DistanceLookedAt(scene); distance > 0) {
    const Matrix3d axes = scene.mainCamera->GetAxes();
    const Vector3d centre = scene.mainCamera->GetPosition() - axes.Column(2) * distance;
    for (int row = 0; row < 3; ++row) {
      for (int column = 0; column < 3; ++column) canvas.matrix(row, column) = axes(row, column);
      canvas.matrix(row, 3) = centre[row];
    }
  }
  const Matrix4d place = canvas.matrix * ToPlaneBehind(scene, layer, canvas);
  return place * (1 / place(3, 3));
}

Matrix4d PlaceInComposition(const Scene& scene, const SceneNode& layer, const SceneNode& composition) {
  if (!CoversScreen(layer)) return layer.ShownTrans();
  return composition.ShownTrans() * ToPlaneBehind(scene, layer, DrawnPlaceOf(scene, composition));
}

std::string_view NameOfCameraShowing(const Scene& scene, const SceneNode& layer) {
  const SceneCamera* const own = layer.camera.empty() ? nullptr : scene.FindCamera(layer.camera);
  return own && own->effectLayer ? own->effectLayer->finalCamera : layer.camera;
}

const SceneCamera* CameraShowing(const Scene& scene, const SceneNode& layer) {
  const std::string_view name = NameOfCameraShowing(scene, layer);
  return name.empty() ? scene.mainCamera : scene.FindCamera(name);
}

// The camera of its layers was told.
double DistanceLookedAt(const Scene& scene) {
  const SceneCamera* const layers =
      scene.usesPerspectiveCamera ? scene.FindCamera("global_perspective_layer") : nullptr;
  return layers ? layers->projection.viewDistanceBias : 0;
}

Matrix4d Flattened(Matrix4d m) {
  for (int i = 0; i < 4; ++i) m(2, i) = m(i, 2) = i == 2;
  return m;
}

bool IsComposition(const Scene& scene, const SceneNode& node) {
  const SceneCamera* const camera = node.camera.empty() ? nullptr : scene.FindCamera(node.camera);
  return camera && camera->effectLayer && !camera->effectLayer->bypassed && camera->compositeCamera &&
         camera->Node().get() == &node;
}

const SceneNode* CompositionAround(const Scene& scene, const SceneNode& layer) {
  const auto movesAll = [&scene](const SceneNode& node) {
    return !node.compositeOnly && IsComposition(scene, node) && !scene.FindCamera(node.camera)->keepDrawCamera;
  };
  const SceneNode* above = layer.Parent();
  while (above && !movesAll(*above)) above = above->Parent();
  return above;
}

}  // namespace zadaradud
