#include "Scene/Parse/Materials/LayerTint.h"

#include <string>
#include <utility>

#include "Runtime/Bindings/MaterialBindings.h"
#include "Runtime/Bindings/MaterialTint.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/LiveValues.h"
#include "Runtime/Settings/NodeTransformSettings.h"
#include "Runtime/Settings/NodeVec3Animation.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Runtime/Settings/SettingValues.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/wpscene/WPImageObject.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Scene.h"

namespace zadaradud {
namespace {

// A script beside keyframes can play and stop them.
void SteerByScript(SceneRuntimeContext& runtime, const nlohmann::json& setting, std::size_t components,
                   std::string_view layer, const std::shared_ptr<ScalarAnimationPlayback>& keyframes) {
  if (setting.contains("script"))
    runtime.values->Own(ResolveVectorSetting(runtime, setting, components, layer, keyframes));
}

void BindColour(SceneRuntimeContext& runtime, std::string_view layer, const nlohmann::json& setting,
                const Vector3f& colour, const LayerMaterials& materials) {
  const std::string name(layer);
  if (wpscene::SettingIsDriven(setting))
    return runtime.materials->BindMaterialColor(name, materials, ResolveVec3Setting(runtime, setting, layer), true);
  if (setting.is_object()) {
    if (auto animation = ResolveVec3Animation(runtime, layer, setting)) {
      SteerByScript(runtime, setting, 3, layer, animation->clock);
      return runtime.materials->RegisterMaterialColorAnimation(materials, std::move(animation));
    }
  }
  // A script may still colour the layer, and then all of its materials follow.
  const bool scripted = setting.is_object() && setting.contains("script");
  if (scripted || materials.size() > 1)
    runtime.materials->BindMaterialColor(name, materials, std::make_unique<DynamicValue>(colour), false);
}

}  // namespace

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
  BindColour(*runtime, layer, wpscene::Member(object, "color"), colour, materials);
  const nlohmann::json& brightness = wpscene::Member(object, "brightness");
  if (wpscene::SettingIsDriven(brightness))
    runtime->materials->BindMaterialBrightness(ctx.scene->hdr ? materials : LayerMaterials(),
                                               ResolveFloatSetting(*runtime, brightness, layer));
}

void RegisterAlphaSetting(SceneRuntimeContext* runtime, std::string_view layer, const nlohmann::json& setting,
                          float alpha, const LayerMaterials& materials) {
  if (!runtime || materials.empty()) return;
  if (wpscene::SettingIsDriven(setting)) {
    runtime->layers->BindNodeAlpha(std::string(layer), ResolveFloatSetting(*runtime, setting, layer),
                                   [materials](float value) {
                                     for (const auto& material : materials) ApplyMaterialAlpha(*material, value);
                                   });
  } else if (auto curve = ResolveScalarAnimation(setting, 0)) {
    const auto playback = runtime->clocks->RegisterScalarAnimation(layer, *std::move(curve));
    for (const auto& material : materials) runtime->materials->RegisterMaterialAlphaAnimation(material, playback);
    runtime->layers->RegisterNodeAlpha(std::string(layer), materials, std::nullopt);
    SteerByScript(*runtime, setting, 1, layer, playback);
  } else {
    runtime->layers->RegisterNodeAlpha(std::string(layer), materials, alpha);
  }
}

}  // namespace zadaradud
