#include "Scene/Lighting/SelectSceneShadowMaterial.h"

#include <utility>

#include "Scene/IShaderValueUpdater.h"
#include "Scene/Lighting/ShadowPlanning.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/ShadowMaterialVariants.h"

namespace zadaradud {
namespace {

// Null when it cannot be built.
const SceneMaterial* CurrentVersion(ShadowMaterialVariants& variants, bool withAtlas,
                                    const SceneShadowVariantKey& key) {
  ShadowMaterialVersion& version = variants.versions[withAtlas ? 1 : 0];
  if (version.material && version.key == key) return version.material.get();
  ShadowMaterialVersion built = variants.build ? variants.build(withAtlas) : ShadowMaterialVersion();
  if (!built.material) return nullptr;
  version = std::move(built);
  version.key = key;
  return version.material.get();
}

}  // namespace

void SelectSceneShadowMaterial(Scene& scene, SceneNode* node, std::uint32_t pass) {
  if (!scene.shadows.enabled || !node || !node->mesh || pass >= node->mesh->materials.size()) return;
  SceneMaterial* const material = node->mesh->materials[pass].get();
  if (!material || !material->shadowVariants) return;
  const bool withAtlas = !scene.shadows.views.empty();
  const SceneMaterial* const version = CurrentVersion(*material->shadowVariants, withAtlas, ShadowVariantKeyOf(scene));
  if (!version) return;

  material->shader = version->shader;
  material->defines = version->defines;
  // What settings and scripts made of the material's constants stays.
  for (const auto& [name, value] : version->constants)
    if (!material->constants.contains(name)) material->constants[name] = value;

  const std::vector<std::size_t>& slots = material->shadowVariants->shadowAtlasSlots;
  for (const std::size_t slot : slots) {
    if (slot >= material->textures.size()) material->textures.resize(slot + 1);
    material->textures[slot] = withAtlas ? kShadowAtlas : "";
  }
  if (scene.shaderValueUpdater) scene.shaderValueUpdater->SetNodeShadowTargets(node, pass, slots, withAtlas);
}

}  // namespace zadaradud
