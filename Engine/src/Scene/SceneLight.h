#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "Utils/Linalg.h"

namespace zadaradud {

class SceneNode;

enum class LightKind : std::uint8_t { Point = 0, Spot = 1, Tube = 2, Directional = 3, None = 5 };

// By the words of scene documents.
constexpr LightKind LightKindOf(std::string_view word) {
  if (word == "lpoint") return LightKind::Point;
  if (word == "lspot") return LightKind::Spot;
  if (word == "ltube") return LightKind::Tube;
  if (word == "ldirectional") return LightKind::Directional;
  return LightKind::None;
}

// A light of the scene, which owns it. Its node places it; scripts and settings change it while the scene runs.
struct SceneLight {
  enum Flag : std::uint32_t { kCastShadow = 1, kUseCookie = 2, kCastVolumetrics = 4 };

  LightKind kind = LightKind::Point;
  std::string cookie;  // the texture that a spot light can project; empty for none
  Vector3f colour{1, 1, 1};
  float radius = 0;
  float intensity = 0;
  float exponent = 0;
  float innerCone = 0, outerCone = 0;  // half angles in degrees
  Vector3f controlPoint;               // the far end of a tube, in the node's space
  std::uint8_t slot = 0;               // 0 to 3, for shaders that know only four lights
  float density = 0;                   // of the fog that its volumetric light fills
  float volumetricsExponent = 0;
  std::array<float, 3> cascadeDistances{};  // how far each shadow map of a directional light reaches
  float lightSourceSize = 0;
  std::uint32_t flags = 0;
  std::shared_ptr<SceneNode> node;
  Vector3d aside;  // how far from the node it shines, because the layer that carries it is drawn aside

  // Called after one of the flags or the kind changed: shadows and volumetric light have to be planned anew.
  std::function<void()> onChange;

  bool Has(Flag flag) const { return (flags & flag) != 0; }
};

}  // namespace zadaradud
