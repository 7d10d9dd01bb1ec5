#include <string>
#include <type_traits>

#include "Runtime/Bindings/MaterialTint.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/BindMember.h"
#include "Runtime/Texts/TextCards.h"
#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/Texts/TextEntry.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Scene.h"
#include "Scene/Text/FiniteOr.h"
#include "Scene/Text/TextStyleFields.h"

namespace zadaradud {

void BindTextSettings(ParseContext& ctx, const TextEntry& text) {
  SceneRuntimeContext& runtime = *ctx.scene->runtime;
  TextCards& cards = *runtime.textCards;
  const std::string& name = text.plan.name;
  const auto setting = [&text](std::string_view key) -> const nlohmann::json& {
    return wpscene::Member(text.json, key);
  };

  const LayerMaterials glyphs(text.gate.glyphMaterials.begin(), text.gate.glyphMaterials.end());
  RegisterAlphaSetting(&runtime, name, setting("alpha"), text.object.alpha, text.materials);
  RegisterLayerTint(ctx, name, {{"color", setting("color")}}, glyphs[0]->tint, glyphs);
  BindMember<float>(runtime, setting("brightness"), {name}, [glyphs, hdr = ctx.scene->hdr](float brightness) {
    for (const auto& material : glyphs) ApplyMaterialBrightness(*material, hdr ? FiniteOr(brightness, 1) : 1);
  });
  BindMember<Vector3f>(runtime, setting("backgroundcolor"), {name},
                       [&cards, name](const Vector3f& colour) { cards.SetTextBackgroundColor(name, colour); });
  BindMember<float>(runtime, setting("backgroundbrightness"), {name},
                    [&cards, name](float brightness) { cards.SetTextBackgroundBrightness(name, brightness); });

  // What needs other materials, or another layout, is settled when the wallpaper is loaded.
  ForEachTextStyleField([&]<class Value>(std::string_view word, Value TextStyle::*field) {
    if constexpr (std::is_same_v<Value, float> || std::is_same_v<Value, Vector3f>)
      BindMember<Value>(runtime, setting(word), {name}, [&cards, name, field](const Value& value) {
        cards.EditTextStyleUniforms(name, [&](TextStyle& style) { style.*field = value; });
      });
    else if constexpr (std::is_same_v<Value, Vector2f>)
      BindMember<Vector3f>(runtime, setting(word), {name}, [&cards, name, field](const Vector3f& value) {
        cards.EditTextStyleUniforms(name, [&](TextStyle& style) { style.*field = {value.x(), value.y()}; });
      });
  });
}

}  // namespace zadaradud
