#include "Runtime/Texts/TextStyles.h"

#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/LiveValues.h"
#include "Runtime/Texts/TextCards.h"
#include "Runtime/Texts/TextLayers.h"
#include "Runtime/Texts/TextScreenAnchor.h"
#include "Runtime/Texts/TextStyleMembers.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

void ChangeLayout(TextLayer& layer, const TextLayerState& wanted) {
  layer.SetPointSize(wanted.pointSize);
  layer.SetAlignment(wanted.horizontalAlign, wanted.verticalAlign);
  layer.SetPadding(wanted.padding);
  layer.SetSpacing(wanted.spacing);
  layer.SetLimits(wanted);
}

// Nothing of the layer changes unless there are materials for it.
bool ChangeMaterials(TextCards& cards, const std::string& name, TextLayer& layer, const TextLayerState& wanted) {
  const TextEffectGate* const gate = cards.FindTextEffectGate(name);
  if (!cards.PrepareTextMaterials(name, TextMaterialKeyOf(wanted, gate && gate->depthTestAllowed),
                                  TextStyleRenderVars(wanted.style, wanted.pointSize)))
    return false;
  layer.SetDistanceField(wanted.distanceField);
  layer.SetStyle(wanted.style);
  layer.SetDepthTest(wanted.depthTest);
  layer.SetBackground(wanted.opaqueBackground, wanted.backgroundColor, wanted.backgroundBrightness);
  if (gate) cards.CommitTextMaterials(name, gate->currentKey.distanceField);
  cards.RefreshTextEffectGate(name);
  return true;
}

}  // namespace

std::optional<std::string> TextStyles::NodeTextStyle(std::string_view name, std::string_view memberName) const {
  const TextLayer* const layer = context_.texts->FindTextLayer(name);
  const TextStyleMember* const member = FindTextStyleMember(memberName);
  return layer && member ? std::optional(member->read(layer->state())) : std::nullopt;
}

bool TextStyles::SetNodeTextStyle(std::string_view name, std::string_view memberName, std::string_view value) {
  TextLayer* const layer = context_.texts->FindTextLayer(name);
  const TextStyleMember* const member = FindTextStyleMember(memberName);
  if (!layer || !member) return false;
  if (member->read(layer->state()) == value) return true;
  TextLayerState wanted = layer->state();
  if (!member->write(wanted, value)) return false;

  TextCards& cards = *context_.textCards;
  switch (member->changes) {
    using enum TextStyleMember::Changes;
    case Font:
      if (fontResolver_) fontResolver_(wanted, value);
      layer->SetFont(wanted);
      break;
    case Layout:
      ChangeLayout(*layer, wanted);
      break;
    case Anchor:
      if (!context_.layers->SetNodeScreenAnchor(name, ParseTextScreenAnchor(wanted.anchor))) return false;
      layer->SetAnchor(wanted.anchor);
      break;
    case Background:
      cards.SetTextBackgroundColor(name, wanted.backgroundColor);
      cards.SetTextBackgroundBrightness(name, wanted.backgroundBrightness);
      break;
    case Uniforms:
      cards.EditTextStyleUniforms(name, [&wanted](TextStyle& style) { style = wanted.style; });
      break;
    case Materials:
      return ChangeMaterials(cards, std::string(name), *layer, wanted);
  }
  return true;
}

std::optional<TextLayerState> TextStyles::NodeTextState(std::string_view name) const {
  const TextLayer* const layer = context_.texts->FindTextLayer(name);
  return layer ? std::optional(layer->state()) : std::nullopt;
}

std::optional<TextLayerLayout> TextStyles::NodeTextLayout(std::string_view name) const {
  const TextLayer* const layer = context_.texts->FindTextLayer(name);
  return layer ? std::optional(layer->layout()) : std::nullopt;
}

bool TextStyles::NodeTextDirty(std::string_view name) const {
  const TextLayer* const layer = context_.texts->FindTextLayer(name);
  return layer && layer->state().dirty;
}

bool TextStyles::ClearNodeTextDirty(std::string_view name) {
  TextLayer* const layer = context_.texts->FindTextLayer(name);
  if (layer) layer->ClearDirty();
  return layer != nullptr;
}

std::string TextStyles::CreateTextLayer(std::string_view json, std::string_view creator) {
  if (!layerFactory_ || !context_.scene || !context_.scene->sceneGraph) return {};
  const std::int32_t id = createdTextLayerCount_++;
  const LiveValues::OfLayer owner(*context_.values, CreatedTextLayerName(id));
  const std::shared_ptr<SceneNode> node = layerFactory_(json, id);
  if (!node || node->name.empty()) return {};
  context_.runtimeLayers->ParentForNewLayer(creator).AppendChild(node);
  context_.runtimeLayers->NoteGeneratedLayer(node->name);
  context_.changes->MarkSceneGraphMutated("create-layer");
  return node->name;
}

}  // namespace zadaradud
