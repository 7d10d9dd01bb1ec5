#include "Scene/Lighting/MoveLights.h"

#include "Scene/DrawnPlace.h"

namespace zadaradud {

void MoveLightsWithTheirLayers(Scene& scene) {
  for (const auto& light : scene.lights) {
    if (!light || !light->node) continue;
    const SceneNode& node = *light->node;
    light->aside = node.drawOffset.Cast<double>() + MovedOnceLit(scene, node);
    if (!node.Parent() || !scene.shaderValueUpdater || CompositionAround(scene, node)) continue;
    const Vector2d moved = scene.shaderValueUpdater->ParallaxOf(*node.Parent());
    light->aside += Vector3d{moved.x(), moved.y(), 0};
  }
}

Vector3d MovedOnceLit(const Scene& scene, const SceneNode& layer) {
  if (!scene.shaderValueUpdater || !scene.shaderValueUpdater->cameraParallax) return {};
  const SceneNode* outermost = nullptr;
  while (const SceneNode* const around = CompositionAround(scene, outermost ? *outermost : layer)) outermost = around;
  if (!outermost) return {};
  const Vector2d moved = scene.shaderValueUpdater->ParallaxOf(*outermost);
  return {moved.x(), moved.y(), 0};
}

}  // namespace zadaradud
