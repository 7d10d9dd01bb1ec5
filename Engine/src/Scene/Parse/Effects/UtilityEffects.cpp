#include "Scene/Parse/Effects/UtilityEffects.h"

#include <utility>

#include "Fs/VFS.h"
#include "Scene/Parse/Materials/UtilityMaterial.h"

namespace zadaradud {

wpscene::WPImageEffect EffectOfMaterial(wpscene::WPMaterial material) {
  wpscene::WPImageEffect effect;
  effect.materials.push_back(std::move(material));
  return effect;
}

std::optional<wpscene::WPImageEffect> MakeColorBlendEffect(const fs::VFS& vfs, std::int32_t mode) {
  std::optional<wpscene::WPMaterial> material = ReadUtilityMaterial(vfs, "effectpassthrough");
  if (!material) return std::nullopt;
  material->combos["BONECOUNT"] = 1;
  material->combos["BLENDMODE"] = mode;
  material->blending = "disabled";
  return EffectOfMaterial(*std::move(material));
}

std::optional<wpscene::WPImageEffect> MakeFogCompositeEffect(const fs::VFS& vfs) {
  if (!vfs.Locate("/assets/materials/util/effectpassthrough_4.json")) return std::nullopt;
  std::optional<wpscene::WPMaterial> material = ReadUtilityMaterial(vfs, "effectpassthrough_4");
  if (!material) return std::nullopt;
  material->combos["BONECOUNT"] = 1;
  return EffectOfMaterial(*std::move(material));
}

}  // namespace zadaradud
