// Gives the scene's lights their places in the arrays that lit shaders read. Shaders tell from the place how a light
// shines, so each kind has its places in groups:
//
//   point, directional   with shadow, then plain
//   spot                 with shadow and cookie, with cookie, with shadow, then plain
//   tube                 plain
#pragma once

#include <cstddef>
#include <vector>

#include "Utils/Linalg.h"

namespace zadaradud {

class Scene;
struct SceneLight;

inline constexpr std::size_t kNoLightSlot = static_cast<std::size_t>(-1);

struct PackedSceneLight {
  const SceneLight* light = nullptr;
  std::size_t index = kNoLightSlot;  // among the lights of its kind
};

// What "nearer" is measured along. It is the real viewer's direction also while the mirror is drawn, for the shadows'
// matrices are in that order.
Vector3d LightOrderDirection(const Scene& scene);

// All visible lights, by kind, the ones with the most to show first, and those before the nearer ones first. A light
// that finds its group full shines as a plain one while there is room, and then from any place that is left: one for
// a shadow has an empty tile in the atlas then, and one for a cookie throws a round spot. Replaces what `out` holds.
void PackSceneLights(const Scene& scene, std::vector<PackedSceneLight>& out);

}  // namespace zadaradud
