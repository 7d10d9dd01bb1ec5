#include "Scene/Parse/Effects/ChainParts.h"

#include "Runtime/Layers/EffectObjects.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Divider.h"
#include "Scene/Parse/Effects/UtilityEffects.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/PostProcessing/BuildBloomPass.h"
#include "Scene/Scene.h"
#include "Scene/SceneImageEffect.h"
#include "Scene/TargetNames.h"

namespace zadaradud {

std::string ChainKey(const Scene& scene, std::int32_t id, std::size_t objectIndex) {
  std::string key = "__effect_layer_" + std::to_string(id);
  while (scene.cameras.contains(key)) key += "_" + std::to_string(objectIndex);
  return key;
}

void RegisterEffectPlaceholder(ParseContext& ctx, std::string_view layer, const wpscene::WPImageEffect& effect) {
  if (!ctx.scene->runtime || !ctx.getEffectUsed) return;
  ctx.scene->runtime->effects->RegisterEffectObject(layer, std::make_shared<SceneImageEffect>(),
                                                    effect.instanceName.empty() ? effect.name : effect.instanceName, {},
                                                    true);
}

void AddClosingEffect(ParseContext& ctx, const EffectOwner& owner, std::size_t position, bool tinted) {
  std::optional<wpscene::WPImageEffect> neutral = MakeColorBlendEffect(*ctx.vfs, 0);
  if (!neutral) return;
  neutral->materials.front().combos.erase("BLENDMODE");
  if (const auto made = BuildEffect(ctx, owner, *neutral, position, {.tinted = tinted})) made->fallback = true;
}

void AddDivider(ParseContext& ctx) {
  Scene& scene = *ctx.scene;
  if (DividerOf(scene)) return;
  const auto pass = BuildBloomPass(ctx, "divide", {std::string(kOutputTarget)}, "", 0, {});
  if (!pass) return;
  const auto camera = std::make_shared<SceneCamera>();
  camera->AttatchNode(pass->node);
  scene.cameras[std::string(kDivider)] = camera;
}

}  // namespace zadaradud
