#include "Scene/RenderCommon/LayerDepth.h"

#include <cmath>
#include <limits>

#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

LayerDepth::LayerDepth(const Scene& scene) : scene_(scene), direction_{0, 0, -1} {
  if (!scene.mainCamera) return;
  const Vector3d forward = scene.mainCamera->GetDirection();
  direction_ = {static_cast<float>(forward.x()), static_cast<float>(forward.y()), static_cast<float>(forward.z())};
}

float LayerDepth::of(const SceneNode& layer) const {
  if (layer.drawFlags.sortClass == 2) return -std::numeric_limits<float>::infinity();
  const Vector3f point = sortingPoint(layer);
  return std::fma(point.z(), direction_.z(), std::fma(point.y(), direction_.y(), point.x() * direction_.x()));
}

Vector3f LayerDepth::sortingPoint(const SceneNode& layer) const {
  if (scene_.runtime) return scene_.runtime->order->NodeSortingOrigin(layer);
  const auto stored = scene_.sortingOrigins.find(&layer);
  return stored != scene_.sortingOrigins.end() ? stored->second : layer.Translate();
}

std::size_t LayerPlace(const Scene& scene, const SceneNode& layer, std::size_t fallback) {
  const int index = scene.runtime ? scene.runtime->order->LayerIndex(layer.name) : -1;
  return index < 0 ? fallback : static_cast<std::size_t>(index);
}

}  // namespace zadaradud
