#include <algorithm>
#include <string>

#include "Runtime/Layers/EffectCards.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Texts/FitTextCard.h"
#include "Scene/Parse/Effects/BuildEffect.h"
#include "Scene/Parse/Effects/ChainParts.h"
#include "Scene/Parse/Effects/EffectBuffers.h"
#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/Layers/LayerTargets.h"
#include "Scene/Parse/Layers/QuadMesh.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/Texts/TextEntry.h"
#include "Scene/Parse/wpscene/WPImageObject.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/Text/TextMesh.h"

namespace zadaradud {
namespace {

using wpscene::WPImageEffect;

// To its effects a text is a white picture: its colour is in the glyphs already.
wpscene::WPImageObject AsPicture(const TextEntry& text) {
  wpscene::WPImageObject picture;
  picture.id = text.plan.id;
  picture.parallaxDepth = text.object.parallaxDepth;
  picture.clampuvs = text.object.clampUvs;
  return picture;
}

void DescribeFinalDraw(const TextEffectGate& gate, const TextLayerRenderFrame& frame, SceneImageEffectLayer& chain) {
  chain.SetFinalMeshDynamic(MeshUpdate::Growing);
  chain.FinalMesh().submeshes->push_back(MakeQuad(kFullQuadPositions, kFullQuadCoordinates));
  RewriteCardQuad(chain.FinalMesh(), frame.bounds);
  chain.SetFinalBlend(gate.additiveGlyphs ? BlendMode::Additive : BlendMode::Translucent);
  chain.finalDepthTestOverride = gate.currentKey.depthTest;
  chain.finalCamera = gate.directCamera;
  chain.area = {frame.center, frame.size};
}

// Marks the buffers that are to grow and shrink with the text. A swap goes through a third one of the same size.
void TieBuffersToText(Scene& scene, const EffectOwner& owner, const WPImageEffect& effect, std::size_t position) {
  const Vector2f size = owner.size.Cast<float>();
  for (const wpscene::WPEffectFbo& buffer : effect.fbos) {
    if (FixedEffectFboExtent(buffer, size.x(), size.y())) continue;
    const std::string name = EffectBufferName(buffer.name, owner.object.id, position);
    for (SceneRenderTarget* const target :
         {Find(scene.renderTargets, name), Find(scene.renderTargets, name + "_swap")}) {
      if (!target) continue;
      target->relativeTo = owner.chain->FirstTarget();
      target->scale = 1.0 / std::max(buffer.scale, 1u);
    }
  }
}

void AddEffects(ParseContext& ctx, const EffectOwner& owner, TextEntry& text) {
  std::size_t position = 0;
  const auto add = [&](const WPImageEffect& effect, bool own) {
    auto made = BuildEffect(ctx, owner, effect, position, {.tinted = own, .listed = own, .uniqueBuffers = true});
    TieBuffersToText(*ctx.scene, owner, effect, position++);
    return made;
  };
  bool alwaysShown = false;  // some effect is, whatever scripts do
  for (const WPImageEffect& effect : text.object.effects) {
    const auto made = add(effect, true);
    if (made)
      text.gate.effects.push_back(made);
    else
      RegisterEffectPlaceholder(ctx, owner.name, effect);
    alwaysShown |= made && !effect.visibleScripted && !ctx.getEffectUsed;
  }
  if (text.internalEffect) alwaysShown |= add(*text.internalEffect, false) != nullptr;
  if (!alwaysShown) AddClosingEffect(ctx, owner, position, false);
}

}  // namespace

void BuildTextEffects(ParseContext& ctx, TextEntry& text, ParsedLayer& parsed) {
  Scene& scene = *ctx.scene;
  const TextLayerRenderFrame frame = TextLayerEffectFrame(text.frame());
  const Vector2i size = TextCardTexelExtent(frame.size);
  const std::string key = ChainKey(scene, text.plan.id, parsed.index);
  const PingPong names(key);
  AddDivider(ctx);
  scene.renderTargets[names.read] = scene.renderTargets[names.write] =
      LayerRenderTarget(scene, size, text.object.clampUvs, TextureFilter::Linear);

  const auto chain = std::make_shared<SceneImageEffectLayer>(names.read, names.write);
  DescribeFinalDraw(text.gate, frame, *chain);
  // The effect that blends the colours has what lies behind the text in its picture already.
  if (text.internalEffect && text.internalEffect->materials.front().combos.contains("BLENDMODE"))
    chain->SetFinalBlend(BlendMode::Normal);
  AddEffects(ctx, {AsPicture(text), text.plan.name, key, parsed.node, chain, size, false, text.materials}, text);

  SceneCamera& camera = *(scene.cameras[key] = MakeLayerCamera());
  camera.noParallax = true;
  camera.effectLayer = parsed.effectLayer = chain;
  camera.AttatchNode(std::make_shared<SceneNode>());
  FrameTextCamera(camera, frame);

  text.gate.effectLayer = chain.get();
  text.gate.compositeCamera = key;
  if (scene.runtime)
    scene.runtime->cards->RegisterNodeEffectFinal(text.plan.name, parsed.node.get(), chain.get(), frame);
}

void AddTextComposite(ParseContext& ctx, const TextEntry& text) {
  const TextLayerRenderFrame frame = text.hasEffects() ? TextLayerEffectFrame(text.frame()) : text.frame();
  FrameTextCamera(RegisterLayerComposite(ctx, text.plan.id, *text.gate.textNode, TextCardTexelExtent(frame.size),
                                         text.object.clampUvs, std::make_shared<SceneNode>(), TextureFilter::Linear),
                  frame);
}

}  // namespace zadaradud
