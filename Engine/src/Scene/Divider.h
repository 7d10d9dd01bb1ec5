#pragma once

#include <string_view>

#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"

namespace zadaradud {

inline constexpr std::string_view kDivider = "divider";  // the camera that keeps the node

// Blending over nothing leaves colours times opacity, which would be weighed with the opacity once more wherever the
// picture is shown. A pass that fills its target divides them: one node for all such passes of a scene. Null in a scene
// that was built without.
inline SceneNode* DividerOf(const Scene& scene) {
  const SceneCamera* const camera = scene.FindCamera(kDivider);
  return camera ? camera->Node().get() : nullptr;
}

}  // namespace zadaradud
