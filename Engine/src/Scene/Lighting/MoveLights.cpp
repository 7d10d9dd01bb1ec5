#include "Scene/Lighting/MoveLights.h"

#include "Scene/DrawnPlace.h"

namespace zadaradud {
namespace {

bool FollowsPointer(const Scene& scene) { return scene.shaderValueUpdater && scene.shaderValueUpdater->cameraParallax; }

Vector3d MovedByPointer(const Scene& scene, const SceneNode& carrier) {
  const Vector2d moved = scene.shaderValueUpdater->ParallaxOf(carrier);
  return {moved.x(), moved.y(), 0};
}

// Null for a layer that no composition holds.
const SceneNode* OutermostComposition(const Scene& scene, const SceneNode& layer) {
  const SceneNode* outermost = nullptr;
  for (const SceneNode* at = &layer; (at = CompositionAround(scene, *at));) outermost = at;
  return outermost;
}

}  // namespace

void MoveLightsWithTheirLayers(Scene& scene) {
  const bool follows = FollowsPointer(scene);
  for (const auto& light : scene.lights) {
    if (!light || !light->node) continue;
    const SceneNode& node = *light->node;
    light->aside = node.drawOffset.Cast<double>();
    if (!follows || !node.Parent()) continue;
    const SceneNode* const whole = OutermostComposition(scene, node);
    light->aside += MovedByPointer(scene, whole ? *whole : *node.Parent());
  }
}

Vector3d MovedOnceLit(const Scene& scene, const SceneNode& layer) {
  const SceneNode* const whole = FollowsPointer(scene) ? OutermostComposition(scene, layer) : nullptr;
  return whole ? MovedByPointer(scene, *whole) : Vector3d{};
}

}  // namespace zadaradud
