#include "Scene/Parse/Texts/LoadTextEntry.h"

#include <utility>

#include "Runtime/Bindings/MaterialTint.h"
#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Texts/TextCards.h"
#include "Runtime/Texts/TextLayers.h"
#include "Runtime/Texts/TextScreenAnchor.h"
#include "Scene/IImageParser.h"
#include "Scene/Parse/Layers/AddLayer.h"
#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/Texts/FontMaterials.h"
#include "Scene/Parse/Texts/TextEntry.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/Text/BuildTextGlyphs.h"
#include "Scene/Text/Emission/ParticleTextImageSource.h"
#include "Scene/Text/Emission/TextEmissionImage.h"
#include "Scene/Text/FiniteOr.h"
#include "Scene/Text/TextMesh.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

struct Materials : FontMaterials {
  TextMaterial seed;
};

TextStyleUniforms StyleOf(const TextEntry& text) { return TextStyleRenderVars(text.state.style, text.state.pointSize); }

// Gives what could not be loaded, or null.
const char* LoadMaterials(ParseContext& ctx, const TextEntry& text, Materials& materials) {
  materials = {LoadFontMaterials(ctx, text.plan.name, text.gate.currentKey, StyleOf(text))};
  if (!materials.hasGlyphs()) return "the font materials";
  if (text.state.opaqueBackground && !materials.background.material) return "the background material";
  if (!text.hasEffects()) return nullptr;
  materials.seed = LoadSeedMaterial(ctx);
  return materials.seed.material ? nullptr : "the composite's seed";
}

void TakeMaterials(const ParseContext& ctx, TextEntry& text, const Materials& materials) {
  const wpscene::WPTextObject& object = text.object;
  TextEffectGate& gate = text.gate;
  gate.glyphMaterials = {materials.glyphs.material, materials.colorGlyphs.material};
  gate.backgroundFillMaterial = materials.background.material;
  gate.backgroundCompositeMaterial = materials.seed.material;

  SetTextAtlasResolutions(gate.glyphMaterials[0].get(), gate.glyphMaterials[1].get(), text.glyphs);
  for (const std::shared_ptr<SceneMaterial>& material : gate.glyphMaterials) {
    material->tint = {object.color[0], object.color[1], object.color[2]};
    ApplyMaterialBrightness(*material, ctx.scene->hdr ? FiniteOr(object.brightness, 1) : 1);
  }
  PaintTextBackground(gate, text.state, ctx.scene->hdr);
  for (const TextMaterial* own : {&materials.glyphs, &materials.colorGlyphs, &materials.background, &materials.seed}) {
    if (!own->material) continue;
    SetMaterialAlpha(*own->material, object.alpha);
    text.materials.push_back(own->material);
  }
}

void AddMesh(ParseContext& ctx, TextEntry& text, const Materials& materials, SceneNode& node) {
  text.gate.textNode = &node;
  node.drawFlags.sortClass = 1;
  node.drawFlags.positionWatched = node.drawFlags.positionChanged = 0;
  node.SetCamera(text.gate.directCamera);
  node.AddMesh(MakeTextLayerMesh(text.frame().bounds));
  node.mesh->materials = {nullptr, materials.glyphs.material,
                          materials.colorGlyphs.material};  // the gate fills the first
  WriteTextGlyphs(*node.mesh, text.glyphs);

  if (!ctx.shaderValueUpdater) return;
  std::uint32_t slot = 0;
  for (const TextMaterial* drawn :
       {text.hasEffects() ? &materials.seed : &materials.background, &materials.glyphs, &materials.colorGlyphs}) {
    WPShaderValueData data;
    data.parallaxDepth = {text.object.parallaxDepth[0], text.object.parallaxDepth[1]};
    data.textureBindings.assign(drawn->loaded.targetBindings.begin(), drawn->loaded.targetBindings.end());
    if (drawn == &materials.seed) data.layerNode = &node;  // it takes up the screen where the text is seen
    ctx.shaderValueUpdater->SetNodeData(&node, slot++, data);
  }
}

void RegisterText(SceneRuntimeContext& runtime, TextEntry& text) {
  const std::string& name = text.plan.name;
  runtime.texts->RegisterTextLayer(name, text.state, text.glyphs.layout);
  runtime.texts->RegisterTextValue(name, std::move(text.liveText), false);
  runtime.cursor->SetNodeCursorTarget(name, true, text.object.solid, text.object.disablePropagation);
  if (const TextScreenAnchor anchor = ParseTextScreenAnchor(text.state.anchor); anchor != TextScreenAnchor::None)
    runtime.layers->SetNodeScreenAnchor(name, anchor);
}

// The scene owns the emitters that keep the source, so it outlives them.
std::shared_ptr<ParticleLayerImageSource> ParticleSourceOf(Scene& scene, const TextEntry& text,
                                                           const std::weak_ptr<SceneNode>& node) {
  if (scene.runtime) {
    TextCards& cards = *scene.runtime->textCards;
    return MakeParticleTextImageSource(
        scene, node, [&cards, name = text.plan.name] { return cards.TextEmissionFrame(name); },
        [&cards, name = text.plan.name](std::uint32_t width, std::uint32_t height) {
          return cards.BuildTextEmissionImage(name, width, height);
        });
  }
  const TextLayerRenderFrame frame = TextLayerEffectFrame(text.frame());
  return MakeParticleTextImageSource(
      scene, node, [frame] { return frame; },
      [&scene, node, frame, fields = text.glyphs.distanceField, style = StyleOf(text),
       background = text.gate.backgroundFillMaterial](std::uint32_t width, std::uint32_t height) {
        const std::shared_ptr<SceneNode> layer = node.lock();
        return layer && layer->mesh ? RenderTextEmissionImage(*layer->mesh, *scene.imageSource, frame, fields, style,
                                                              width, height, background.get())
                                    : nullptr;
      });
}

}  // namespace

bool LoadTextEntry(ParseContext& ctx, std::size_t index, const nlohmann::json& object, const EntryPlan& plan) {
  Scene& scene = *ctx.scene;
  TextEntry text{.json = object, .plan = plan};
  if (!DescribeText(ctx, text)) return false;

  // Materials look for their textures while they are loaded.
  text.glyphs = BuildTextGlyphs(text.state);
  PublishTextAtlases(*scene.imageSource, plan.name, text.glyphs, text.gate.publishedAtlases);
  Materials materials;
  if (const char* const missing = LoadMaterials(ctx, text, materials)) {
    ZLOG_ERROR("text object %d: %s cannot be loaded", plan.id, missing);
    scene.imageSource->RemoveImage(TextAtlasName(plan.name));
    scene.imageSource->RemoveImage(TextColorAtlasName(plan.name));
    return false;
  }
  TakeMaterials(ctx, text, materials);

  ParsedLayer& parsed = AddLayer(ctx, index, object, plan);
  AddMesh(ctx, text, materials, *parsed.node);
  if (scene.runtime) RegisterText(*scene.runtime, text);
  if (text.hasEffects()) BuildTextEffects(ctx, text, parsed);
  if (ctx.IsReadByOthers(plan.id)) AddTextComposite(ctx, text);
  if (scene.runtime) {
    scene.runtime->textCards->RegisterTextEffectGate(plan.name, text.gate);
    BindTextSettings(ctx, text);
  } else {
    ApplyTextDrawMode(text.gate, text.gate.forceComposite || text.gate.AnyEffectVisible());
  }
  if (text.gate.linked) {
    ParseContext::ParticleLinkTarget& target = ctx.particleLinkTargets[plan.id];
    target.node = parsed.node;
    target.imageSource = ParticleSourceOf(scene, text, parsed.node);
  }
  return true;
}

}  // namespace zadaradud
