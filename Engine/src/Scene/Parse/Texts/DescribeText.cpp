#include <algorithm>
#include <cstdint>
#include <limits>
#include <utility>

#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/SettingValues.h"
#include "Runtime/Texts/TextScreenAnchor.h"
#include "Runtime/Texts/TextStyleMembers.h"
#include "Scene/Parse/Effects/UserEffectVisibility.h"
#include "Scene/Parse/Effects/UtilityEffects.h"
#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/Texts/FontFiles.h"
#include "Scene/Parse/Texts/TextEntry.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Scene.h"
#include "Scene/Text/Fonts/SceneFonts.h"
#include "Scene/Text/TextAlignment.h"

namespace zadaradud {
namespace {

using wpscene::WPImageEffect;
using wpscene::WPTextObject;

Vector2f Vec(const std::array<float, 2>& v) { return {v[0], v[1]}; }
Vector3f Vec(const std::array<float, 3>& v) { return {v[0], v[1], v[2]}; }

// What needs other glyphs, another layout or other materials is settled now: the user's change loads the scene again.
void NoteLoadOnlySettings(SceneRuntimeContext& runtime, const nlohmann::json& object) {
  using Changes = TextStyleMember::Changes;
  for (const auto& [word, setting] : object.items()) {
    const TextStyleMember* const member = setting.contains("script") ? nullptr : FindTextStyleMember(word);
    if (member && member->changes != Changes::Background && member->changes != Changes::Uniforms)
      runtime.properties->NoteLoadOnlyProperty(UserPropertyName(setting));
  }
}

bool StartsVisible(const WPImageEffect& effect) {
  return effect.visibleScripted ? InitialBoolSetting(effect.visibleSetting) : effect.visible;
}

bool ChooseEffects(ParseContext& ctx, TextEntry& text) {
  WPTextObject& object = text.object;
  ResolveUserEffectVisibility(ctx, object.effects, text.plan.name);
  std::erase_if(object.effects, [&ctx](const WPImageEffect& effect) {
    const bool scriptsMayShow = effect.visibleScripted || ctx.getEffectUsed;
    return effect.materials.empty() || !(effect.visible || scriptsMayShow);
  });

  const bool blends = NeedsColorBlendEffect(object.colorBlendMode);
  const bool fog = ctx.scene->fogDistanceEnabled || ctx.scene->fogHeightEnabled;
  const bool adds = object.colorBlendMode == kAdditiveBlending;
  if (blends)
    text.internalEffect = MakeColorBlendEffect(*ctx.vfs, object.colorBlendMode);
  else if (fog)
    text.internalEffect = MakeFogCompositeEffect(*ctx.vfs);
  if (fog && text.internalEffect) {
    auto& combos = text.internalEffect->materials.front().combos;
    combos["FOG"] = 1;  // blended are the colours that the fog has left
    if (adds) combos["ADDITIVE"] = 1;
  }
  text.gate.forceComposite = text.internalEffect || object.ledSource;
  text.gate.alwaysPadded = blends || fog || object.ledSource;
  text.gate.paddingInUse = text.gate.alwaysPadded || object.opaqueBackground;
  return !blends || text.internalEffect;
}

void ResolveText(SceneRuntimeContext* runtime, TextEntry& text) {
  text.state.text = wpscene::SettingText(text.object.text);
  if (!runtime || !wpscene::SettingIsDriven(text.object.text)) return;
  nlohmann::json setting = text.object.text;
  setting["value"] = text.state.text;
  text.liveText = ResolveStringSetting(*runtime, setting, text.plan.name);
  text.state.text = text.liveText->toString();
}

void ResolveFonts(ParseContext& ctx, TextEntry& text) {
  if (!ctx.fontFiles) ctx.fontFiles = std::make_shared<FontFiles>(*ctx.vfs);
  text.state.emojiFontData = ctx.fontFiles->EmojiFont();
  const std::string font = wpscene::SettingText(text.object.font);
  static_cast<TextFont&>(text.state) = ctx.fontFiles->ResolveTextFont(font.empty() ? kDefaultSceneFont : font);
}

void FillLayout(const WPTextObject& object, bool paddingApplies, TextLayerState& state) {
  const auto rows = std::min<std::uint32_t>(object.maxRows, std::numeric_limits<std::int32_t>::max());
  static_cast<TextLimits&>(state) = {object.maxWidth,  static_cast<std::int32_t>(rows), object.limitWidth,
                                     object.limitRows, object.limitUseEllipsis,         object.blockAlign};
  state.pointSize = object.pointSize;
  state.padding = UsablePadding(Vec(object.padding));
  state.paddingApplies = paddingApplies;
  if (paddingApplies) state.appliedPadding = state.padding;
  state.spacing = Vec(object.spacing);
  state.horizontalAlign = TextHorizontalAlignWord(ParseTextHorizontalAlign(object.horizontalAlign));
  state.verticalAlign = TextVerticalAlignWord(ParseTextVerticalAlign(object.verticalAlign));
  if (ParseTextScreenAnchor(object.anchor) != TextScreenAnchor::None) state.anchor = object.anchor;
}

void FillLook(const WPTextObject& object, TextLayerState& state) {
  state.style = object.style;
  state.translucent = object.alpha < 1;
  state.distanceField = object.msdf;
  state.depthTest = object.depthTest != "disabled";
  state.opaqueBackground = object.opaqueBackground;
  state.backgroundColor = Vec(object.backgroundColor);
  state.backgroundBrightness = object.backgroundBrightness;
}

}  // namespace

bool DescribeText(ParseContext& ctx, TextEntry& text) {
  const WPTextObject& object = text.object;
  SceneRuntimeContext* const runtime = ctx.scene->runtime.get();
  if (!text.object.FromJson(text.json, *ctx.vfs)) return false;
  if (runtime) NoteLoadOnlySettings(*runtime, text.json);
  if (!ChooseEffects(ctx, text)) return false;

  TextEffectGate& gate = text.gate;
  text.state.layerName = text.plan.name;
  ResolveText(runtime, text);
  ResolveFonts(ctx, text);
  FillLayout(object, gate.paddingInUse || std::ranges::any_of(object.effects, StartsVisible), text.state);
  FillLook(object, text.state);

  gate.linked = ctx.emitterImageIds.contains(text.plan.id);
  gate.depthTestAllowed = !ctx.orthographic;
  gate.additiveGlyphs = object.colorBlendMode == kAdditiveBlending;
  gate.currentKey = TextMaterialKeyOf(text.state, gate.depthTestAllowed);
  if (object.perspective && ctx.orthographic) gate.directCamera = "global_perspective";
  return true;
}

}  // namespace zadaradud
