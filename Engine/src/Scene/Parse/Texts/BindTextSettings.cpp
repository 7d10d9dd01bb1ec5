#include <string>
#include <type_traits>
#include <utility>

#include "Runtime/Bindings/MaterialBindings.h"
#include "Runtime/Bindings/MaterialTint.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/LiveValues.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Runtime/Settings/SettingValues.h"
#include "Runtime/Texts/TextCards.h"
#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/Texts/TextEntry.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Scene.h"
#include "Scene/Text/FiniteOr.h"

namespace zadaradud {
namespace {

using Material = std::shared_ptr<SceneMaterial>;

// Where something drives the member: calls `follow` with its value now, and with every new one.
template <class Value, class Follow>
bool FollowSetting(SceneRuntimeContext& runtime, const TextEntry& text, const char* key, Follow follow) {
  const nlohmann::json& setting = wpscene::Member(text.json, key);
  if (!wpscene::SettingIsDriven(setting)) return false;
  if constexpr (std::is_same_v<Value, float>)
    runtime.values->RegisterDynamicValueListener(
        ResolveFloatSetting(runtime, setting, text.plan.name),
        [follow](const DynamicValue& v) { follow(v.getFloat()); }, true);
  else
    runtime.values->RegisterDynamicValueListener(
        ResolveVec3Setting(runtime, setting, text.plan.name), [follow](const DynamicValue& v) { follow(v.getVec3()); },
        true);
  return true;
}

// Scripts may give the text a background later, or take it away; each kind of alpha has its way to hear of that.
void BindAlpha(SceneRuntimeContext& runtime, const TextEntry& text) {
  const std::string& name = text.plan.name;
  const auto followers = std::make_shared<LayerMaterials>(text.materials);
  const auto fade = [followers](float alpha) {
    for (const Material& material : *followers) SetMaterialAlpha(*material, alpha);
  };
  const nlohmann::json& setting = wpscene::Member(text.json, "alpha");
  if (wpscene::SettingIsDriven(setting)) {
    runtime.layers->BindNodeAlpha(name, ResolveFloatSetting(runtime, setting, name), fade);
    runtime.textCards->SetTextBackgroundAlphaBinding(name, [followers](const Material& fill, bool attach) {
      std::erase(*followers, fill);
      if (attach) followers->push_back(fill);
    });
  } else if (auto curve = ResolveScalarAnimation(setting, 0)) {
    const auto playback = runtime.clocks->RegisterScalarAnimation(name, *std::move(curve));
    for (const Material& material : text.materials)
      runtime.materials->RegisterMaterialAlphaAnimation(material, playback);
    runtime.textCards->SetTextBackgroundAlphaBinding(name, [&runtime, playback](const Material& fill, bool attach) {
      if (attach) runtime.materials->RegisterMaterialAlphaAnimation(fill, playback);
    });
  } else {
    runtime.layers->RegisterNodeAlpha(name, text.materials, text.object.alpha);
  }
}

void BindColour(ParseContext& ctx, const TextEntry& text) {
  const LayerMaterials glyphs(text.gate.glyphMaterials.begin(), text.gate.glyphMaterials.end());
  RegisterLayerTint(ctx, text.plan.name, {{"color", wpscene::Member(text.json, "color")}}, glyphs[0]->tint, glyphs);
  FollowSetting<float>(*ctx.scene->runtime, text, "brightness", [glyphs, hdr = ctx.scene->hdr](float brightness) {
    for (const Material& material : glyphs) ApplyMaterialBrightness(*material, hdr ? FiniteOr(brightness, 1) : 1);
  });
}

void BindBackground(SceneRuntimeContext& runtime, const TextEntry& text) {
  TextCards& cards = *runtime.textCards;
  FollowSetting<Vector3f>(runtime, text, "backgroundcolor", [&cards, name = text.plan.name](const Vector3f& colour) {
    cards.SetTextBackgroundColor(name, colour);
  });
  FollowSetting<float>(runtime, text, "backgroundbrightness", [&cards, name = text.plan.name](float brightness) {
    cards.SetTextBackgroundBrightness(name, brightness);
  });
}

template <class Value>
void BindStyle(SceneRuntimeContext& runtime, const TextEntry& text, const char* key, Value TextStyle::*field) {
  FollowSetting<Value>(runtime, text, key, [&runtime, name = text.plan.name, field](const Value& value) {
    runtime.textCards->EditTextStyleUniforms(name, [&](TextStyle& style) { style.*field = value; });
  });
}

}  // namespace

void BindTextSettings(ParseContext& ctx, const TextEntry& text) {
  SceneRuntimeContext& runtime = *ctx.scene->runtime;
  BindAlpha(runtime, text);
  BindColour(ctx, text);
  BindBackground(runtime, text);
  BindStyle(runtime, text, "outlinethickness", &TextStyle::outlineThickness);
  BindStyle(runtime, text, "blursize", &TextStyle::blurSize);
  BindStyle(runtime, text, "dropshadowsize", &TextStyle::dropShadowSize);
  BindStyle(runtime, text, "dropshadowopacity", &TextStyle::dropShadowOpacity);
  BindStyle(runtime, text, "outlinecolor", &TextStyle::outlineColor);
  BindStyle(runtime, text, "dropshadowcolor", &TextStyle::dropShadowColor);
}

}  // namespace zadaradud
