#include <algorithm>
#include <string>
#include <utility>

#include "Runtime/Bindings/MaterialTint.h"
#include "Runtime/Layers/EffectCards.h"
#include "Runtime/Layers/FitPictures.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/DrawnPlace.h"
#include "Scene/Parse/Effects/BuildEffect.h"
#include "Scene/Parse/Effects/ChainParts.h"
#include "Scene/Parse/Effects/EffectBuffers.h"
#include "Scene/Parse/Effects/UtilityEffects.h"
#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/Layers/ImageLayer.h"
#include "Scene/Parse/Layers/LayerTargets.h"
#include "Scene/Parse/Layers/QuadMesh.h"
#include "Scene/Parse/Materials/MaterialTextures.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/wpscene/WPSceneGeneral.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/TargetNames.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"

namespace zadaradud {
namespace {

using wpscene::WPImageEffect;

void AddPingPongTargets(ParseContext& ctx, const ImageLayer& layer, const PingPong& names) {
  Scene& scene = *ctx.scene;
  const wpscene::WPImageObject& object = layer.object;
  SceneRenderTarget target =
      LayerRenderTarget(scene, layer.pixelSize, object.clampuvs, LayerRenderTargetFilter(ctx, object));
  if (object.fullscreen) {
    target.baseWidth = target.width;
    target.baseHeight = target.height;
    target.screenBound = target.screenRoot = true;
  }
  scene.renderTargets.insert_or_assign(names.read, target);
  scene.renderTargets.insert_or_assign(names.write, std::move(target));
}

// Without depth sorting a translucent layer hides nothing that is drawn behind it later.
bool WritesDepth(const ParseContext& ctx, const ImageLayer& layer, const SceneMaterial& material, bool sorted) {
  const bool translucent = layer.blendMode == BlendMode::Translucent || layer.blendMode == BlendMode::Additive;
  return material.depthWrite && (ctx.orthographic || !sorted || !translucent);
}

void DescribeFinalDraw(const ParseContext& ctx, const ImageLayer& layer, const SceneMaterial& material, bool sorted,
                       SceneImageEffectLayer& chain) {
  if (layer.hasPuppetPass())
    GenPlainPuppetMesh(chain.FinalMesh(), layer.puppet->model);
  else
    chain.FinalMesh().submeshes->push_back(MakeQuad(QuadAround(QuadHalfExtents(layer.size)), kFullQuadCoordinates));
  chain.SetFinalBlend(layer.blendsColours() ? BlendMode::Normal : layer.blendMode);
  chain.finalDepthOverride = {material.depthTest, WritesDepth(ctx, layer, material, sorted)};
  chain.finalCamera = layer.object.fullscreen ? std::string(kScreenCamera) : layer.perspectiveCamera;
  chain.area.size = LayerPictureArea(ctx, layer.size);
}

// What scales the light's textures from the layer's size to the picture's.
Vector2f PictureScale(ParseContext& ctx, const ImageLayer& layer, const SceneMaterial& material) {
  const std::vector<std::string>& textures = material.textures;
  if (layer.object.instanced || textures.empty() || textures[0].empty() || NamesRenderTarget(textures[0]))
    return {1, 1};
  const ImageHeader& header = TextureHeaderOf(ctx, textures[0]);
  const auto scale = [](std::int32_t picture, float side) {
    return picture >= 1 && side > 0 ? static_cast<float>(picture) / side : 1.0f;
  };
  return {scale(header.imageWidth, layer.size.x()), scale(header.imageHeight, layer.size.y())};
}

// The layer's effects, and after them those that the engine adds.
class ChainEffects {
 public:
  ChainEffects(ParseContext& ctx, ImageLayer& layer, const EffectOwner& owner)
      : ctx_(ctx), layer_(layer), owner_(owner) {}

  void addOwnEffects() {
    for (const WPImageEffect& effect : layer_.object.effects) {
      const auto made = add(effect, {.deferFog = layer_.fogComposite.has_value(), .listed = true});
      if (!made) RegisterEffectPlaceholder(ctx_, layer_.plan.name, effect);
      alwaysShown_ |= made && !effect.visibleScripted && !ctx_.getEffectUsed;
    }
    if (showsOthers()) AddClosingEffect(ctx_, owner_, position_++, true);
    if (layer_.colourBlend)
      alwaysShown_ |=
          add(*layer_.colourBlend, {.tinted = false, .deferFog = layer_.fogComposite.has_value()}) != nullptr;
  }

  void addFog() {
    if (!layer_.fogComposite) return;
    WPImageEffect fog = *layer_.fogComposite;
    if (layer_.blendMode == BlendMode::Additive) fog.materials.front().combos["ADDITIVE"] = 1;
    add(fog, {.tinted = false});
  }

  void addFallback() {
    if (!alwaysShown_ && !showsOthers() && layer_.hasEffects()) AddClosingEffect(ctx_, owner_, position_++, false);
  }

  bool addLight(const Vector2f& pictureScale) {
    return !layer_.litMaterial || add(EffectOfMaterial(*layer_.litMaterial),
                                      {.tinted = false, .readsPrevious = true, .modelScale = pictureScale});
  }

  // Untinted, like the light: the picture that it reads has the layer's colour and alpha already.
  void addPuppet(const WPPuppetLayer& puppet) {
    const EffectOptions options{.tinted = false, .readsPrevious = true, .puppet = puppet ? &puppet : nullptr};
    const std::shared_ptr<SceneImageEffect> made = add(EffectOfMaterial(*layer_.puppet->passMaterial), options);
    if (!made) return;
    SceneNode& pass = *made->passes.front().node;
    AddPuppetParts(ctx_, layer_, owner_, pass, options);
    if (!layer_.puppet->fadesLast || !layer_.puppet->fading.empty()) return;
    layer_.puppet->fading = pass.mesh->materials;
    for (const auto& material : layer_.puppet->fading) SetMaterialAlpha(*material, layer_.puppet->opacity);
  }

 private:
  // Then the picture that effects begin with has nothing of the layer's colour and opacity yet.
  bool showsOthers() const { return layer_.compose || layer_.keepsChain || layer_.showsBackground; }

  std::shared_ptr<SceneImageEffect> add(const WPImageEffect& effect, const EffectOptions& options) {
    return BuildEffect(ctx_, owner_, effect, position_++, options);
  }

  ParseContext& ctx_;
  ImageLayer& layer_;
  const EffectOwner& owner_;
  std::size_t position_ = 0;
  bool alwaysShown_ = false;  // some effect is, whatever scripts do
};

void ForgetPasses(const ParseContext& ctx, const SceneImageEffectLayer& chain) {
  if (!ctx.shaderValueUpdater) return;
  for (std::size_t i = 0; i < chain.EffectCount(); ++i)
    for (const SceneImageEffectNode& pass : chain.GetEffect(i)->passes)
      ctx.shaderValueUpdater->ForgetNode(pass.node.get());
}

void AddChainCamera(ParseContext& ctx, const ImageLayer& layer, const std::shared_ptr<SceneNode>& node,
                    const std::string& name, std::shared_ptr<SceneImageEffectLayer> chain) {
  const std::shared_ptr<SceneCamera> camera = MakeLayerCamera();
  FitCamera(*camera, chain->area.size);
  camera->noParallax = !layer.compose;
  camera->effectLayer = std::move(chain);
  camera->AttatchNode(ctx.effectCameraNode);
  if (layer.keepsChain) DrawSubtreeIntoEffects(*camera, node);
  ctx.scene->cameras[name] = camera;
  node->SetCamera(name);
}

}  // namespace

bool BuildEffectChain(ParseContext& ctx, ImageLayer& layer, const wpscene::WPSceneGeneral& general,
                      ParsedLayer& parsed) {
  const std::shared_ptr<SceneNode>& node = parsed.node;
  const std::string key = ChainKey(*ctx.scene, layer.object.id, parsed.index);
  const PingPong names(key);
  AddPingPongTargets(ctx, layer, names);
  const auto chain = std::make_shared<SceneImageEffectLayer>(names.read, names.write);
  const SceneMaterial& material = *node->mesh->FirstMaterial();
  DescribeFinalDraw(ctx, layer, material, general.transparentsorting, *chain);

  const EffectOwner owner{layer.object,   layer.plan.name, key, node, chain, layer.pixelSize, layer.object.fullscreen,
                          layer.materials};
  ChainEffects effects(ctx, layer, owner);
  effects.addOwnEffects();
  effects.addFog();
  effects.addFallback();
  if (!effects.addLight(PictureScale(ctx, layer, material))) {
    ForgetPasses(ctx, *chain);
    return false;
  }
  if (layer.hasPuppetPass()) {
    effects.addPuppet(parsed.puppetLayer);
    if (!material.textures.empty())
      AddTextureChannelPainters(ctx, layer, owner, material.textures.front(), parsed.puppetLayer);
  }

  if (layer.passesOn()) AddDivider(ctx);
  chain->onlyEffects = layer.passesOn() && layer.object.copybackground;
  AddChainCamera(ctx, layer, node, key, chain);
  if (node->noCopyBackground) node->suppressOwnDraw = true;
  node->renderOverride = Matrix4d::Identity();
  parsed.effectLayer = chain;
  if (ctx.scene->runtime)
    ctx.scene->runtime->cards->RegisterNodeEffectFinal(layer.plan.name, node.get(), chain.get(), {});
  return true;
}

}  // namespace zadaradud
