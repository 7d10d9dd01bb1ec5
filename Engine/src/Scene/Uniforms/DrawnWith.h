// What a pass of a node is drawn with.
#pragma once

#include <cstdint>
#include <string_view>

#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneMaterial.h"
#include "Scene/SceneNode.h"
#include "Scene/Uniforms/WPShaderValueData.h"

namespace zadaradud {

inline const SceneMaterial* MaterialOf(const SceneNode& node, std::uint32_t pass) {
  return node.mesh && pass < node.mesh->materials.size() ? node.mesh->materials[pass].get() : nullptr;
}

// Whose place and parallax the node's draws follow: the layer of an effect's pass.
inline const SceneNode& OwnerOf(const SceneNode& node, const WPShaderValueData* data) {
  return data && data->ownerNode ? *data->ownerNode : node;
}

// The main camera for an empty name.
inline const SceneCamera* CameraNamed(const Scene& scene, std::string_view name) {
  return name.empty() ? scene.mainCamera : scene.FindCamera(name);
}

// Into the scene's own picture, which moves with the pointer, and not into an effect's or a layer's.
inline bool IsInScene(const SceneNode& node, const SceneCamera& camera) {
  return !camera.noParallax && !camera.compositeCamera && node.camera != "effect";
}

}  // namespace zadaradud
