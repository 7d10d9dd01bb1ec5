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
  const auto stored = scene_.sortingOrigins.find(&layer);
  const Vector3f origin = scene_.runtime                          ? scene_.runtime->order->NodeSortingOrigin(layer)
                          : stored != scene_.sortingOrigins.end() ? stored->second
                                                                  : layer.Translate();
  const SceneNode* const parent = layer.Parent();
  if (!parent || parent == scene_.sceneGraph.get() || layer.Absolute()) return origin;
  Vector4d point{origin.x(), origin.y(), origin.z(), 1};
  if (const std::optional<Matrix4d>& bone = layer.LocalPreTransform()) point = *bone * point;
  point = parent->ChildBase() * point;
  return Vector3d{point.x(), point.y(), point.z()}.Cast<float>();
}

std::size_t LayerPlace(const Scene& scene, const SceneNode& layer, std::size_t fallback) {
  const int index = scene.runtime ? scene.runtime->order->LayerIndex(layer.name) : -1;
  return index < 0 ? fallback : static_cast<std::size_t>(index);
}

}  // namespace zadaradud
