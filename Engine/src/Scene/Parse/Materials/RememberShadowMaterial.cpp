#include "Scene/Parse/Materials/RememberShadowMaterial.h"

#include <algorithm>
#include <utility>

#include "Scene/Lighting/ShadowPlanning.h"
#include "Scene/Parse/LazyParseContext.h"
#include "Scene/Parse/Materials/FlushPendingMetalTranslations.h"
#include "Scene/Parse/Materials/ShadowParseInputs.h"
#include "Scene/Parse/wpscene/WPMaterial.h"
#include "Scene/ShadowMaterialVariants.h"
#include "Scene/TextureUniforms.h"

namespace zadaradud {
namespace {

// Those that have the atlas by default and were given nothing else, and those that the material gives it to.
std::vector<std::size_t> AtlasSlots(const wpscene::WPMaterial& record, const SceneMaterial& material,
                                    const WPShaderInfo& info) {
  std::vector<std::size_t> slots;
  const auto add = [&](std::size_t slot) {
    const std::string_view bound = slot < material.textures.size() ? std::string_view(material.textures[slot]) : "";
    if (slot < kTextureSlots && (bound.empty() || bound == kShadowAtlas) && std::ranges::count(slots, slot) == 0)
      slots.push_back(slot);
  };
  for (const auto& [slot, name] : info.defaultTextures)
    if (slot >= 0 && name == kShadowAtlas) add(static_cast<std::size_t>(slot));
  for (std::size_t slot = 0; slot < record.textures.size(); ++slot)
    if (record.textures[slot] == kShadowAtlas) add(slot);
  return slots;
}

struct VersionBuilder {
  std::weak_ptr<Scene> scene;
  fs::VFS* vfs;
  std::shared_ptr<LazyParseInputs> inputs;
  wpscene::WPMaterial record;
  MaterialLoadOptions options;

  ShadowMaterialVersion operator()(bool withAtlas) const {
    const std::shared_ptr<Scene> alive = scene.lock();
    if (!alive) return {};
    const LazyShaderParseScope scope(inputs->layerIndex);
    ParseContext ctx = MakeLazyParseContext(alive, *vfs, *inputs);
    ctx.shadowCasting = withAtlas;
    ctx.shadowsActive = ctx.buildingShadowVariant = true;

    auto material = std::make_shared<SceneMaterial>();
    LoadedMaterial loaded;
    if (!LoadMaterial(ctx, record, *material, loaded, options)) return {};
    FlushPendingMetalTranslations(*alive);
    return {std::move(material), std::move(loaded.targetBindings), {}};
  }
};

}  // namespace

void RememberShadowMaterial(ParseContext& ctx, const wpscene::WPMaterial& record, const MaterialLoadOptions& options,
                            SceneMaterial& material, const LoadedMaterial& loaded) {
  std::vector<std::size_t> slots = AtlasSlots(record, material, loaded.info);
  if (slots.empty()) return;
  material.shadowVariants = nullptr;  // a version must not hold variants
  auto variants = std::make_shared<ShadowMaterialVariants>();
  variants->versions[ctx.shadowCasting ? 1 : 0] = {std::make_shared<SceneMaterial>(material), loaded.targetBindings,
                                                   ShadowVariantKeyOf(*ctx.scene)};
  variants->shadowAtlasSlots = std::move(slots);
  variants->build = VersionBuilder{ctx.scene, ctx.vfs, ShadowParseInputs(ctx), record, options};
  material.shadowVariants = std::move(variants);
}

}  // namespace zadaradud
