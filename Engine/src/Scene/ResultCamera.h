#pragma once

#include <string>
#include <string_view>

#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"

namespace zadaradud {

// A layer with effects is drawn flat into its chain, by a camera of its own. This is the one that shows the result; null
// for a layer that is drawn directly.
inline const SceneCamera* ResultCamera(const Scene& scene, std::string_view layerCamera) {
  const SceneCamera* const own = layerCamera.empty() ? nullptr : scene.FindCamera(layerCamera);
  if (!own || !own->effectLayer) return nullptr;
  const std::string& last = own->effectLayer->finalCamera;
  return last.empty() ? scene.mainCamera : scene.FindCamera(last);
}

}  // namespace zadaradud
