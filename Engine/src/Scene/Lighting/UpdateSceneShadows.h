// What follows the lights in every frame, before anything is drawn: the matrices that lit shaders read, those of the
// cameras that draw the atlas, and which cookie is shown. Allocates nothing.
#pragma once

#include <cstddef>
#include <cstdint>

#include "Scene/SceneShadowState.h"
#include "Utils/Linalg.h"

namespace zadaradud {

class Scene;

void UpdateSceneShadows(Scene& scene);

// The first so many spot lights have a matrix, for a shadow or a cookie. Those of the cascades follow them.
inline std::size_t ProjectedSpots(const SceneLightConfig& config) {
  return config.spotShadowCookie + config.spotCookie + config.spotShadow;
}

// A rectangle of texels as shares of the atlas.
Vector4f AtlasShare(const SceneShadowState& shadows, std::uint32_t x, std::uint32_t y, std::uint32_t width,
                    std::uint32_t height);

}  // namespace zadaradud
