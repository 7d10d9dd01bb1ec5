#include "Scene/Lighting/MoveLights.h"

#include "Scene/DrawnPlace.h"

namespace zadaradud {

void MoveLightsWithTheirLayers(Scene& scene) {
  for (const auto& light : scene.lights) {
    if (!light || !light->node) continue;
    const SceneNode& node = *light->node;
    light->aside = node.drawOffset.Cast<double>();
    if (!node.Parent() || !scene.shaderValueUpdater) continue;
    const Vector2d moved = scene.shaderValueUpdater->ParallaxOf(*node.Parent());
    // What a composition shows is lit before the pointer moves it as a whole.
    if (moved != Vector2d{} && !CompositionAround(scene, node)) light->aside += Vector3d{moved.x(), moved.y(), 0};
  }
}

}  // namespace zadaradud
