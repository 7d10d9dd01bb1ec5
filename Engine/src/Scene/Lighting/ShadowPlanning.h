// Decides which lights get a shadow map, and where in the atlas. Runs on the thread that owns the scene: at the end of
// its load, and before a render graph is built. What changes with every frame is UpdateSceneShadows'.
#pragma once

#include <cstddef>
#include <string>

#include "Scene/SceneShadowState.h"

namespace zadaradud {

class Scene;

// After lights or casters changed: prepares the casters, plans anew, and adds, resizes or removes the atlas target.
// Without a light and a caster that are both shown there are no views. Does nothing when nothing changed.
void RefreshSceneShadows(Scene& scene);

// Replaces the views and their cameras, and sizes what lights upload. A scene with cookies needs that without shadows.
void PlanSceneShadows(Scene& scene, bool flat);

// Names the scene's camera that draws a face of a view.
std::string ShadowCameraKey(std::size_t view, std::size_t face);

SceneShadowVariantKey ShadowVariantKeyOf(const Scene& scene);

}  // namespace zadaradud
