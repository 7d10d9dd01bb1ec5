#pragma once

#include <memory>
#include <vector>

#include "Scene/SceneMaterial.h"
#include "Scene/SceneMesh.h"

namespace zadaradud {

// The parts of a puppet lie over each other, and would shine through if each were half transparent. So a faded puppet
// is drawn whole into a picture of its own, which the last submesh of its mesh shows with the layer's opacity. That
// submesh's material reads this; behind the name is one picture for each target that such layers are drawn into.
inline constexpr const char* kPuppetPartsTarget = "_rt_puppet_parts";

inline bool ShowsPuppetParts(const SceneMaterial* material) {
  return material && !material->textures.empty() && material->textures.front() == kPuppetPartsTarget;
}

// Otherwise the parts are drawn directly, and that submesh is left out.
inline bool PuppetIsFaded(const SceneMaterial& showsParts) {
  const auto alpha = showsParts.constants.find("g_Alpha");
  return alpha != showsParts.constants.end() && !alpha->second.empty() && alpha->second[0] < 1;
}

// Those of a layer's materials that have its opacity.
inline std::vector<std::shared_ptr<SceneMaterial>> FadingMaterials(const SceneMesh& mesh) {
  if (!mesh.materials.empty() && ShowsPuppetParts(mesh.materials.back().get())) return {mesh.materials.back()};
  return mesh.materials;
}

}  // namespace zadaradud
