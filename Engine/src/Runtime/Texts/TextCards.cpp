#include "Runtime/Texts/TextCards.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Runtime/Bindings/MaterialBindings.h"
#include "Runtime/Bindings/MaterialTint.h"
#include "Runtime/Layers/EffectCards.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Texts/FitTextCard.h"
#include "Runtime/Texts/TextLayers.h"
#include "Scene/Scene.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/Text/Emission/TextEmissionImage.h"
#include "Scene/Text/TextMesh.h"

namespace zadaradud {
namespace {

// Meshes and bindings hold the material, so it stays and takes the other's contents, but for what they gave it.
void ReplaceInPlace(SceneMaterial& material, SceneMaterial fresh) {
  fresh.tint = material.tint;
  fresh.brightness = material.brightness;
  for (const char* name :
       {"g_Color", "g_Color4", "g_Alpha", "g_UserAlpha", "g_Texture0Resolution", "g_Texture1Resolution"})
    if (const auto kept = material.constants.find(name); kept != material.constants.end())
      fresh.constants[name] = kept->second;
  material = std::move(fresh);
}

void WriteTextStyleUniforms(const TextLayer& layer, const SceneNode* node) {
  if (!node || !node->mesh) return;
  const TextStyleUniforms uniforms = TextStyleRenderVars(layer.state().style, layer.state().pointSize);
  for (const std::size_t slot : {kGlyphSlot, kColorGlyphSlot})
    if (SceneMaterial* const material = TextMaterialAt(*node->mesh, slot)) SetTextStyleConstants(*material, uniforms);
}

}  // namespace

void TextCards::ReshapeTextCard(std::string_view name, const TextLayer& layer, SceneNode* node) {
  const TextLayerRenderFrame frame = TextLayerRenderFrameForLayout(layer.layout());
  if (!(frame.size.x() > 0 && frame.size.y() > 0)) return;
  EffectCardLink* const link = context_.cards->EffectFinal(name);
  const TextLayerRenderFrame drawn = link ? TextLayerEffectFrame(frame) : frame;
  if (node) FitTextLayerComposite(context_, *node, drawn);
  if (node && node->mesh) RefitCardMesh(context_, *node->mesh, frame);
  const TextEffectGate* const gate = FindTextEffectGate(name);
  if (link) ResizeEffectChain(context_, *link, gate ? gate->compositeCamera : std::string_view(), drawn);
}

void TextCards::PublishTextGlyphs(const TextLayer& layer, const TextGlyphBuild& build, SceneNode* node) {
  if (!context_.scene) return;
  const std::string& name = layer.state().layerName;
  if (IImageParser* const images = context_.scene->imageSource.get()) {
    TextEffectGate* const gate = Find(gates_, name);
    PublishedAtlases unknown;
    PublishTextAtlases(*images, name, build, gate ? gate->publishedAtlases : unknown);
  }
  CommitTextMaterials(name, build.distanceField);
  if (!node || !node->mesh) return;
  SceneMesh& mesh = *node->mesh;
  WriteTextGlyphs(mesh, build);
  SetTextAtlasResolutions(TextMaterialAt(mesh, kGlyphSlot), TextMaterialAt(mesh, kColorGlyphSlot), build);
  WriteTextStyleUniforms(layer, node);
}

bool TextCards::PrepareTextMaterials(std::string_view layer, const TextMaterialKey& key,
                                     const TextStyleUniforms& style) {
  TextEffectGate* const gate = Find(gates_, layer);
  if (!gate) return true;
  if (key == gate->currentKey) {
    gate->stagedMaterials.reset();
    return true;
  }
  if (gate->stagedMaterials && key == gate->stagedKey) return true;

  std::optional<TextMaterialSet> made = factory_ ? factory_(layer, key, style) : std::nullopt;
  if (!made || !made->glyphMaterial || !made->colorGlyphMaterial) return false;
  if (key.opaqueBackground && !made->backgroundFillMaterial) return false;
  gate->stagedKey = key;
  gate->stagedMaterials = std::move(made);
  return true;
}

void TextCards::CommitTextMaterials(const std::string& name, bool distanceField) {
  TextEffectGate* const gate = Find(gates_, name);
  const TextLayer* const layer = context_.texts->FindTextLayer(name);
  if (!gate || !layer || !gate->stagedMaterials || gate->stagedKey.distanceField != distanceField) return;

  const TextMaterialSet staged = *std::exchange(gate->stagedMaterials, std::nullopt);
  ReplaceInPlace(*gate->glyphMaterials[0], *staged.glyphMaterial);
  ReplaceInPlace(*gate->glyphMaterials[1], *staged.colorGlyphMaterial);
  TakeBackgroundFill(name, *gate, staged.backgroundFillMaterial);
  gate->currentKey = gate->stagedKey;
  if (gate->effectLayer) gate->effectLayer->finalDepthTestOverride = gate->currentKey.depthTest;

  WriteTextBackgroundUniforms(name);
  WriteTextStyleUniforms(*layer, gate->textNode);
  RefreshTextEffectGate(name);
  context_.changes->MarkSceneGraphMutated("text-style-material");
}

// The background follows the layer's alpha for as long as it shows.
void TextCards::TakeBackgroundFill(const std::string& layer, TextEffectGate& gate,
                                   std::shared_ptr<SceneMaterial> staged) {
  std::shared_ptr<SceneMaterial>& fill = gate.backgroundFillMaterial;
  if (staged) {
    if (fill)
      ReplaceInPlace(*fill, *staged);
    else
      fill = std::move(staged);
    SetMaterialAlpha(*fill, gate.glyphMaterials[0]->constants["g_Alpha"][0]);
  }
  const bool shows = gate.stagedKey.opaqueBackground;
  if (!fill || shows == gate.currentKey.opaqueBackground) return;
  context_.layers->SetFollowsNodeAlpha(layer, fill, shows);
}

void TextCards::RegisterTextEffectGate(std::string layer, TextEffectGate gate) {
  if (layer.empty()) return;
  gates_.insert_or_assign(layer, std::move(gate));
  RefreshTextEffectGate(layer);
}

void TextCards::RefreshTextEffectGate(const std::string& name) {
  TextEffectGate* const gate = Find(gates_, name);
  if (!gate) return;
  const bool anyVisible = gate->AnyEffectVisible();
  if (TextLayer* const layer = context_.texts->FindTextLayer(name)) {
    gate->paddingInUse = gate->alwaysPadded || layer->state().opaqueBackground;
    layer->SetPaddingApplies(gate->paddingInUse || anyVisible);
  }
  ApplyTextDrawMode(*gate, gate->forceComposite || anyVisible);
}

void TextCards::RefreshTextEffectGates(const SceneImageEffect& effect) {
  for (const auto& [name, gate] : gates_)
    if (std::ranges::any_of(gate.effects, [&effect](const auto& own) { return own.get() == &effect; }))
      RefreshTextEffectGate(name);
}

bool TextCards::TextIsTranslucent(std::string_view layer) const {
  const TextEffectGate* const gate = FindTextEffectGate(layer);
  const SceneMaterial* const glyphs = gate ? gate->glyphMaterials[0].get() : nullptr;
  const auto alpha = glyphs ? glyphs->constants.find("g_Alpha") : ShaderValueMap::const_iterator();
  return glyphs && alpha != glyphs->constants.end() && alpha->second[0] < 1;
}

void TextCards::EditTextStyleUniforms(std::string_view name, const std::function<void(TextStyle&)>& edit) {
  TextLayer* const layer = context_.texts->FindTextLayer(name);
  if (!layer) return;
  TextStyle style = layer->state().style;
  edit(style);
  layer->SetStyleUniformValues(style);
  WriteTextStyleUniforms(*layer, context_.nodes->FindNode(name));
}

void TextCards::SetTextBackgroundColor(std::string_view name, const Vector3f& colour) {
  TextLayer* const layer = context_.texts->FindTextLayer(name);
  if (!layer || !linalg::AllFinite(colour)) return;
  layer->SetBackground(layer->state().opaqueBackground, colour, layer->state().backgroundBrightness);
  WriteTextBackgroundUniforms(name);
}

void TextCards::SetTextBackgroundBrightness(std::string_view name, float brightness) {
  TextLayer* const layer = context_.texts->FindTextLayer(name);
  if (!layer || !std::isfinite(brightness)) return;
  layer->SetBackground(layer->state().opaqueBackground, layer->state().backgroundColor, brightness);
  WriteTextBackgroundUniforms(name);
}

void TextCards::WriteTextBackgroundUniforms(std::string_view name) {
  const TextLayer* const layer = context_.texts->FindTextLayer(name);
  const TextEffectGate* const gate = FindTextEffectGate(name);
  if (layer && gate) PaintTextBackground(*gate, layer->state(), context_.scene && context_.scene->hdr);
}

std::optional<TextLayerRenderFrame> TextCards::TextEmissionFrame(std::string_view name) const {
  const TextLayer* const layer = context_.texts->FindTextLayer(name);
  if (!layer) return std::nullopt;
  return TextLayerEffectFrame(TextLayerRenderFrameForLayout(layer->layout()));
}

std::shared_ptr<Image> TextCards::BuildTextEmissionImage(std::string_view name, std::uint32_t width,
                                                         std::uint32_t height) {
  const TextLayer* const layer = context_.texts->FindTextLayer(name);
  const SceneNode* const node = context_.nodes->FindNode(name);
  if (!layer || !node || !node->mesh || !context_.scene || !context_.scene->imageSource) return nullptr;

  // The state may be ahead of the glyphs; the materials in force never are.
  const TextEffectGate* const gate = FindTextEffectGate(name);
  const TextMaterialKey key = gate ? gate->currentKey : TextMaterialKeyOf(layer->state(), false);
  TextStyleUniforms style = TextStyleRenderVars(layer->state().style, layer->state().pointSize);
  style.outlineOn = key.outline;
  style.blurOn = key.blur;
  style.shadowOn = key.dropShadow;
  return RenderTextEmissionImage(*node->mesh, *context_.scene->imageSource, *TextEmissionFrame(name), key.distanceField,
                                 style, width, height,
                                 gate && key.opaqueBackground ? gate->backgroundFillMaterial.get() : nullptr);
}

void TextCards::ForgetLayer(std::string_view layer) { Erase(gates_, layer); }

void TextCards::SaveLayer(std::string_view layer, LayerRestorers& restorers) { SaveRecord(gates_, layer, restorers); }

}  // namespace zadaradud
