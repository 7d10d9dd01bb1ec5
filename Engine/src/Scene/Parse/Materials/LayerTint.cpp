#include "Scene/Parse/Materials/LayerTint.h"

#include <string>
#include <utility>

#include "Runtime/Bindings/MaterialBindings.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/BindMember.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/wpscene/WPImageObject.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Scene.h"

namespace zadaradud {

void SetNeutralTint(SceneMaterial& material) {
  material.constants["g_Color4"] = {1, 1, 1, 1};
  material.constants["g_Color"] = {1, 1, 1};
}

void SetLayerTint(const ParseContext& ctx, SceneMaterial& material, const wpscene::WPImageObject& object) {
  const auto [red, green, blue] = object.color;
  material.tint = {red, green, blue};
  material.brightness = ctx.scene->hdr ? object.brightness : 1;
  const Vector3f shown = material.tint * material.brightness;
  material.constants["g_Color"] = material.tint;
  material.constants["g_Color4"] = {shown.x(), shown.y(), shown.z(), object.alpha};
  material.constants["g_Alpha"] = object.alpha;
  if (!material.ownUserAlpha || !material.constants.contains("g_UserAlpha"))
    material.constants["g_UserAlpha"] = object.alpha;
}

void RegisterLayerTint(ParseContext& ctx, std::string_view layer, const nlohmann::json& object, const Vector3f& colour,
                       const LayerMaterials& materials) {
  SceneRuntimeContext* const runtime = ctx.scene->runtime.get();
  if (!runtime || materials.empty()) return;
  std::unique_ptr<DynamicValue> live =
      ResolveMember<Vector3f>(*runtime, wpscene::Member(object, "color"), {layer}, Keyframes::Played);
  const bool driven = live != nullptr;
  // A script may still colour the layer, and then all of its materials follow.
  if (!driven && materials.size() > 1) live = std::make_unique<DynamicValue>(colour);
  runtime->materials->BindMaterialColor(std::string(layer), materials, std::move(live), driven);
  runtime->materials->BindMaterialBrightness(
      ctx.scene->hdr ? materials : LayerMaterials(),
      ResolveMember<float>(*runtime, wpscene::Member(object, "brightness"), {layer}));
}

void RegisterAlphaSetting(SceneRuntimeContext* runtime, std::string_view layer, const nlohmann::json& setting,
                          float alpha, const LayerMaterials& materials) {
  if (runtime)
    runtime->layers->RegisterNodeAlpha(std::string(layer), materials, alpha,
                                       ResolveMember<float>(*runtime, setting, {layer}, Keyframes::Played));
}

}  // namespace zadaradud
