#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "Utils/Linalg.h"

namespace zadaradud {

class SceneNode;
struct SceneLight;

// The glow of one light in the fog: a volume that is drawn by its back and front, or over the whole screen while the
// eye is inside it. The matrices and vectors are uploaded under the names given here.
struct SceneVolumetricLight {
  const SceneLight* light = nullptr;
  std::shared_ptr<SceneNode> backNode, frontNode, fullScreenNode;
  bool shadowed = false;
  Matrix4d volumeMatrix = Matrix4d::Identity();   // "g_AltViewProjectionMatrix"
  Matrix4d lightMatrix = Matrix4d::Identity();    // "g_AltModelMatrix"
  Matrix4d inverseCamera = Matrix4d::Identity();  // "g_EffectModelMatrix"
  std::array<Vector4f, 5> renderVars{};           // "g_RenderVar0" to "g_RenderVar4"

  // What the matrices were last computed from.
  struct Inputs {
    Matrix4d lightWorld;
    Matrix4d viewProjection;
    float radius = 0, innerCone = 0, outerCone = 0;

    friend bool operator==(const Inputs&, const Inputs&) = default;
  } inputs;

  std::uint64_t revision = 1;  // raised whenever an uploaded value changes
};

}  // namespace zadaradud
