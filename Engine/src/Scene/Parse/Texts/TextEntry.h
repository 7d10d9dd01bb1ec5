// A layer that shows a text, on its way from the document into the scene. LoadTextEntry takes it through the steps that
// are declared here, in this order.
#pragma once

#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <vector>

#include "Runtime/DynamicValue.h"
#include "Runtime/Texts/TextEffectGate.h"
#include "Scene/Parse/Materials/LayerTint.h"
#include "Scene/Parse/wpscene/WPTextObject.h"
#include "Scene/Text/TextGlyphBuild.h"
#include "Scene/Text/TextLayerState.h"

namespace zadaradud {

struct EntryPlan;
struct ParseContext;
struct ParsedLayer;

struct TextEntry {
  const nlohmann::json& json;  // the object, as written
  const EntryPlan& plan;
  wpscene::WPTextObject object;                          // its effects are those that may ever show
  std::optional<wpscene::WPImageEffect> internalEffect;  // blends its colours, or puts it into the fog

  TextLayerState state;
  std::unique_ptr<DynamicValue> liveText;  // null for a text that nothing drives
  TextGlyphBuild glyphs;
  TextEffectGate gate;
  LayerMaterials materials;  // all that follow the layer's alpha

  bool hasEffects() const { return !object.effects.empty() || internalEffect; }
  TextLayerRenderFrame frame() const { return TextLayerRenderFrameForLayout(glyphs.layout); }
};

// Reads the object, and fills the state and the gate's switches. False when the layer can't be built.
bool DescribeText(ParseContext& ctx, TextEntry& text);

// The chain of effects that the text may be drawn through, and the camera that leads there.
void BuildTextEffects(ParseContext& ctx, TextEntry& text, ParsedLayer& parsed);

// The target from which other layers read the text.
void AddTextComposite(ParseContext& ctx, const TextEntry& text);

// Lets alpha, colours and style follow what drives them.
void BindTextSettings(ParseContext& ctx, const TextEntry& text);

}  // namespace zadaradud
