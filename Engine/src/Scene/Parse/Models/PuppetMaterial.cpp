#include <string>

#include "Scene/Parse/Models/WPMdlParser.h"
#include "Scene/Parse/wpscene/WPMaterial.h"
#include "Shader/WPShaderInfo.h"

namespace zadaradud {

void WPMdlParser::AddPuppetMatInfo(wpscene::WPMaterial& material, const WPMdl& model, std::size_t mesh) {
  if (!model.puppet || model.puppet->bones.empty()) return;
  material.skinning = true;
  material.combos["SKINNING"] = 1;
  material.combos["BONECOUNT"] = static_cast<std::int32_t>(model.puppet->bones.size());
  if (model.puppet->skinningAlpha) material.combos["SKINNING_ALPHA"] = 1;

  if (mesh >= model.morphImageNames.size() || model.morphImageNames[mesh].empty()) return;
  material.combos["MORPHING"] = 1;
  const std::int32_t flags = model.meshes[mesh].flags;
  if (model.morphModifiers && flags & WPMdl::Mesh::kMorphModifiers) material.combos["MORPHING_MODIFIERS"] = 1;
  if (!model.morphModifiers && flags & WPMdl::Mesh::kMorphNormals) material.combos["MORPHING_NORMALS"] = 1;
  constexpr std::size_t morphSlot = 5;
  if (material.textures.size() <= morphSlot) material.textures.resize(morphSlot + 1);
  material.textures[morphSlot] = model.morphImageNames[mesh];
}

void WPMdlParser::AddPuppetShaderInfo(WPShaderInfo& info, const WPMdl& model) {
  if (!model.puppet || model.puppet->bones.empty()) return;
  info.combos["SKINNING"] = "1";
  info.combos["BONECOUNT"] = std::to_string(model.puppet->bones.size());
  if (model.puppet->skinningAlpha) info.combos["SKINNING_ALPHA"] = "1";
}

}  // namespace zadaradud
