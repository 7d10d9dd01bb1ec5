#pragma once

#include <algorithm>
#include <string_view>

#include "Scene/SceneMaterial.h"

namespace zadaradud {

// As materials name it: whatever lies behind the layer that reads it, where that layer is drawn. This is the scene's
// picture, or that of the composition around the layer.
inline constexpr std::string_view kBehindTarget = "_rt_behind";
inline bool LooksBehind(const SceneMaterial& material) {
  return std::ranges::find(material.textures, kBehindTarget) != material.textures.end();
}

// The shader that fills a layer's own picture with that, for effects to change.
inline constexpr std::string_view kBehindShader = "composelayer";
inline bool ReadsBackground(const SceneMaterial* material) { return material && material->name == kBehindShader; }

}  // namespace zadaradud
