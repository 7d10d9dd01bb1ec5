#include "Runtime/Texts/TextLayers.h"

#include <algorithm>
#include <cmath>

#include "Runtime/DynamicValue.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptedDynamicValue.h"
#include "Runtime/Settings/LiveValues.h"
#include "Runtime/Texts/TextCards.h"
#include "Scene/IsSeen.h"
#include "Scene/Text/MeasureText.h"
#include "Scene/Text/TextMesh.h"

namespace zadaradud {
namespace {

bool Moved(const Vector2f& from, const Vector2f& to) {
  return !(std::abs(to.x() - from.x()) <= 0.001f && std::abs(to.y() - from.y()) <= 0.001f);
}

}  // namespace

void TextLayers::RegisterTextLayer(std::string name, TextLayerState state) {
  const TextLayerLayout layout = MeasureTextLayerLayout(state);
  RegisterTextLayer(std::move(name), std::move(state), layout);
}

void TextLayers::RegisterTextLayer(std::string name, TextLayerState state, const TextLayerLayout& layout) {
  if (name.empty()) return;
  if (state.layerName.empty()) state.layerName = name;
  worker_.Forget(name);
  context_.layers->RegisterNodeSize(name, layout.size);
  textLayers_.insert_or_assign(std::move(name), Record{TextLayer(std::move(state), layout)});
}

TextLayer* TextLayers::FindTextLayer(std::string_view name) {
  Record* const record = Find(textLayers_, name);
  return record ? &record->layer : nullptr;
}

std::optional<Vector2f> TextLayers::TextLayerCentre(std::string_view name) const {
  const Record* const record = Find(textLayers_, name);
  return record ? std::optional(record->layer.layout().center) : std::nullopt;
}

void TextLayers::RegisterTextValue(std::string name, std::unique_ptr<DynamicValue> value, bool writeNow) {
  if (name.empty() || !value) return;
  DynamicValue* const bound = context_.values->Own(std::move(value));
  std::erase_if(textValueBindings_, [&name](const TextValueBinding& binding) { return binding.layer == name; });
  textValueBindings_.push_back({name, bound, bound->version()});
  if (writeNow) SetNodeText(name, bound->toString());
}

void TextLayers::ApplyTextValueBindings() {
  for (TextValueBinding& binding : textValueBindings_) {
    const DynamicValue& value = *binding.value;
    if (std::exchange(binding.seenVersion, value.version()) == value.version()) continue;
    const TextLayer* const layer = FindTextLayer(binding.layer);
    const bool shown = layer && value.getType() == DynamicValueType::String && value.getString() == layer->state().text;
    if (!shown) SetNodeText(binding.layer, value.toString());
  }
}

bool TextLayers::HasScriptedText() const {
  return std::ranges::any_of(textValueBindings_, [](const TextValueBinding& b) { return IsScripted(*b.value); });
}

bool TextLayers::SetNodeText(std::string_view name, std::string text) {
  TextLayer* const layer = FindTextLayer(name);
  if (!layer) return false;
  if (ownTextWriteTop_) {
    const auto binding = std::ranges::find(textValueBindings_, name, &TextValueBinding::layer);
    if (binding != textValueBindings_.end()) ownTextWriteTop_->NoteWrite(*binding->value, text);
  }
  layer->SetText(std::move(text));
  return true;
}

std::string TextLayers::NodeText(std::string_view name) const {
  const Record* const record = Find(textLayers_, name);
  return record ? record->layer.state().text : std::string();
}

void TextLayers::PumpTextLayerCache() {
  if (textLayers_.empty()) return;
  for (FinishedTextLayout& finished : worker_.TakeFinished()) TakeFinishedTextLayout(std::move(finished));
  for (auto& [name, record] : textLayers_) {
    const bool wasSeen = std::exchange(record.seen, TextIsSeen(name));
    if (record.seen) ShowNewGlyphs(name, record, wasSeen);
    QueueTextJob(name, record);
  }
}

// A result that was overtaken is shown all the same, or a text that changes in every frame would never be.
void TextLayers::TakeFinishedTextLayout(FinishedTextLayout finished) {
  Record* const record = Find(textLayers_, finished.layer);
  if (!record || record->layer.state().cacheIdentity != finished.cacheIdentity) return;
  TextLayer& layer = record->layer;
  std::optional<TextGlyphBuild>& glyphs = finished.glyphs;
  if (glyphs && glyphs->distanceField != TextUsesDistanceField(layer.state())) return;

  // After a failed build the old glyphs stand for the new revision, so that the scene may rest.
  const TextLayerLayout before = layer.layout();
  if (!layer.ApplyPreparedLayout(finished.revision, glyphs ? glyphs->layout : before)) return;
  if (glyphs) {
    record->cardMoved |= Moved(before.size, glyphs->layout.size) || Moved(before.center, glyphs->layout.center);
    context_.layers->RegisterNodeSize(finished.layer, glyphs->layout.size);
    record->newGlyphs = std::move(glyphs);
  }
  if (!layer.state().layoutPending) layer.ClearDirty();
}

void TextLayers::ShowNewGlyphs(std::string_view name, Record& record, bool wasSeen) {
  SceneNode* const node = context_.nodes->FindNode(name);
  const std::optional<TextGlyphBuild> glyphs = std::exchange(record.newGlyphs, std::nullopt);
  if (!wasSeen && record.layer.state().layoutPending) {
    // Rather nothing for a moment than what it said before it was hidden.
    if (node && node->mesh) WriteTextGlyphs(*node->mesh, {});
  } else if (glyphs && glyphs->distanceField == TextUsesDistanceField(record.layer.state())) {
    if (std::exchange(record.cardMoved, false)) context_.textCards->ReshapeTextCard(name, record.layer, node);
    context_.textCards->PublishTextGlyphs(record.layer, *glyphs, node);
  }
}

void TextLayers::QueueTextJob(const std::string& name, Record& record) {
  record.layer.SetTranslucent(context_.textCards->TextIsTranslucent(name));
  const TextLayerState& state = record.layer.state();
  if (!state.layoutPending || !state.glyphsDirty || state.revision == record.queuedRevision) return;
  worker_.Queue(name, state, record.seen);
  record.queuedRevision = state.revision;
}

bool TextLayers::TextIsSeen(std::string_view name) const {
  const SceneNode* const node = context_.nodes->FindNode(name);
  if (!node || IsSeen(*node)) return true;
  const TextEffectGate* const gate = context_.textCards->FindTextEffectGate(name);
  return gate && gate->linked;
}

bool TextLayers::TextLayoutInFlight() const {
  return std::ranges::any_of(textLayers_, [this](const auto& named) {
    return named.second.layer.state().layoutPending && TextIsSeen(named.first);
  });
}

void TextLayers::WaitForTextLayout() { worker_.WaitUntilBuilt(); }

void TextLayers::SetContentWakeHandler(std::function<void()> handler) { worker_.SetWakeHandler(std::move(handler)); }

void TextLayers::StopTextWorker() { worker_.Stop(); }

void TextLayers::ForgetLayer(std::string_view layer) {
  std::erase_if(textValueBindings_, [layer](const TextValueBinding& binding) { return binding.layer == layer; });
  worker_.Forget(layer);
  Erase(textLayers_, layer);
}

void TextLayers::SaveLayer(std::string_view layer, LayerRestorers& restorers) {
  if (Record* const saved = Find(textLayers_, layer)) {
    Record record = *saved;
    record.queuedRevision = 0;  // its job is forgotten with the layer
    restorers.push_back([this, name = std::string(layer), record] { textLayers_.insert_or_assign(name, record); });
  }
  for (const TextValueBinding& binding : textValueBindings_)
    if (binding.layer == layer) restorers.push_back([this, binding] { textValueBindings_.push_back(binding); });
}

}  // namespace zadaradud
