// Which render target a frame ends with. That is the scene's own picture, unless the next frame goes on from it:
// post-processing then works on another one. The render graph adds that target, and takes it away with the next build.
#pragma once

#include <string_view>

#include "Scene/Scene.h"
#include "Scene/TargetNames.h"

namespace zadaradud {

inline constexpr std::string_view kShownTarget = "_rt_shown";

inline std::string_view ShownTargetOf(const Scene& scene) {
  return scene.renderTargets.contains(kShownTarget) ? kShownTarget : scene.ResolveRenderTargetName(kOutputTarget);
}

}  // namespace zadaradud
