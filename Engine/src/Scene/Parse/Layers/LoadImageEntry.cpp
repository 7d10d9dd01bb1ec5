#include "Scene/Parse/Layers/LoadImageEntry.h"

#include <string>
#include <utility>

#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Layers/FitPictures.h"
#include "Runtime/Layers/LayerFlags.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/DrawnPlace.h"
#include "Scene/Parse/Layers/AddLayer.h"
#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/Layers/ImageLayer.h"
#include "Scene/Parse/Layers/LayerPuppet.h"
#include "Scene/Parse/Layers/LayerTargets.h"
#include "Scene/Parse/Layers/LayerVideos.h"
#include "Scene/Parse/Materials/DrivenMaterialConstants.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/Particles/MakeParticleImageSource.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"

namespace zadaradud {
namespace {

void SetDrawFlags(const ImageLayer& layer, SceneNode& node) {
  node.drawFlags.passthrough = layer.object.modelPassthrough;
  if (layer.blendMode == BlendMode::Translucent || layer.blendMode == BlendMode::Additive) {
    node.drawFlags.sortClass = layer.object.fullscreen || layer.object.projectlayer ? 2 : 1;
    node.drawFlags.positionWatched = node.drawFlags.positionChanged = 0;
  }
  node.noCopyBackground = layer.passesOn() && !layer.object.copybackground;

  // A layer that only passes on what lies behind it has nothing to draw unless something changes it on the way.
  node.suppressOwnDraw = !layer.needsChain && layer.passesOn();
  node.compositeOnly = layer.compositeOnly;
}

void RegisterMaterials(ParseContext& ctx, ImageLayer& layer, const ParsedLayer& parsed) {
  const bool hasSlots = layer.puppet && !layer.puppet->slots.empty();
  const LayerMaterials& materials = parsed.node->mesh->materials;
  std::vector<std::string> textures;
  for (std::uint32_t i = 0; i < materials.size(); ++i) {
    const wpscene::WPMaterial& record = hasSlots ? layer.puppet->slots[i].record : layer.object.material;
    const LoadedMaterial& loaded = hasSlots ? layer.puppet->slots[i].loaded : layer.loaded;
    RegisterDrivenMaterialConstants(ctx, materials[i], record, loaded.info, layer.plan.name);
    layer.materials.push_back(materials[i]);
    textures.insert(textures.end(), materials[i]->textures.begin(), materials[i]->textures.end());
    if (!ctx.shaderValueUpdater) continue;
    WPShaderValueData data;
    data.parallaxDepth = {layer.object.parallaxDepth[0], layer.object.parallaxDepth[1]};
    data.textureBindings.assign(loaded.targetBindings.begin(), loaded.targetBindings.end());
    data.puppetLayer = parsed.puppetLayer;
    ctx.shaderValueUpdater->SetNodeData(parsed.node.get(), i, data);
  }
  RegisterLayerVideos(ctx, layer.plan.name, textures);
}

void AnimatePuppet(ParseContext& ctx, const ImageLayer& layer, ParsedLayer& parsed) {
  if (!layer.puppet || !layer.puppet->model.puppet) return;
  StartPuppet(ctx, parsed, layer.puppet->model, WPPuppetLayer::CompositionKind::Image, layer.object.animationLayers,
              layer.object.animationLayerJson);
  OfferToParticles(ctx, parsed, layer.puppet->model);
}

void LinkToParticles(ParseContext& ctx, const ImageLayer& layer, const ParsedLayer& parsed) {
  if (layer.plan.id == 0) return;
  ParseContext::ParticleLinkTarget& target = ctx.particleLinkTargets[layer.plan.id];
  target.node = parsed.node;
  if (!ctx.emitterImageIds.contains(layer.plan.id)) return;
  target.imageSource = MakeParticleImageSource(ctx, parsed.node, layer.plan.name, layer.size.Cast<double>(),
                                               layer.puppet ? &layer.puppet->model : nullptr, parsed.puppetLayer,
                                               layer.object.instanced);
}

// The node stays, for its children.
void TakeOffMesh(ParseContext& ctx, const std::shared_ptr<SceneNode>& node) {
  std::erase_if(ctx.passthroughCards, [&node](const auto& card) { return card.node == node; });
  node->AddMesh(nullptr);
}

void AddComposite(ParseContext& ctx, const ImageLayer& layer, SceneNode& node) {
  FitCamera(RegisterLayerComposite(ctx, layer.plan.id, node, LayerPixelSize(ctx, layer.size), layer.object.clampuvs,
                                   ctx.effectCameraNode, LayerRenderTargetFilter(ctx, layer.object)),
            LayerPictureArea(ctx, layer.size));
}

void BindTintAndAlpha(ParseContext& ctx, const ImageLayer& layer) {
  const wpscene::WPImageObject& object = layer.object;
  const auto [red, green, blue] = object.color;
  const bool fadesLast = layer.puppet && !layer.puppet->fading.empty();
  RegisterAlphaSetting(ctx.scene->runtime.get(), layer.plan.name, object.alphaSetting,
                       fadesLast ? layer.puppet->opacity : object.alpha,
                       fadesLast ? layer.puppet->fading : layer.materials);
  nlohmann::json untinted;
  if (object.systemTextureOnWhite) {
    untinted = layer.json;
    untinted.erase("color");
  }
  RegisterLayerTint(ctx, layer.plan.name, untinted.is_null() ? layer.json : untinted, {red, green, blue},
                    layer.materials);
}

void RegisterFlags(ParseContext& ctx, const ImageLayer& layer, SceneNode& node) {
  SceneRuntimeContext* const runtime = ctx.scene->runtime.get();
  if (!runtime) return;
  const wpscene::WPImageObject& object = layer.object;
  runtime->cursor->SetNodeCursorTarget(layer.plan.name, true, object.solid, object.disablepropagation);
  const ImageLayerFlags flags{object.brightness,      object.colorBlendMode, object.perspective, object.copybackground,
                              object.nointerpolation, object.clampuvs,       object.ledsource,   object.castshadow};
  runtime->flags->RegisterImageLayerFlags(layer.plan.name, layer.passesOn() ? &node : nullptr, flags,
                                          ctx.scene->hdr ? layer.materials : LayerMaterials());
}

}  // namespace

bool LoadImageEntry(ParseContext& ctx, std::size_t index, const nlohmann::json& object, const EntryPlan& plan,
                    const wpscene::WPSceneGeneral& general) {
  ImageLayer layer{.json = object, .plan = plan};
  if (!DescribeImageLayer(ctx, layer)) return false;
  if (!LoadImageLayerMaterial(ctx, layer)) return false;

  ParsedLayer& parsed = AddLayer(ctx, index, object, plan);
  const std::shared_ptr<SceneNode>& node = parsed.node;
  PlaceImageLayer(ctx, layer, *node);
  AddImageLayerMesh(ctx, layer, node);
  SetDrawFlags(layer, *node);
  AnimatePuppet(ctx, layer, parsed);
  RegisterMaterials(ctx, layer, parsed);
  LinkToParticles(ctx, layer, parsed);

  if (!layer.needsChain) {
    node->SetCamera(layer.object.fullscreen ? kScreenCamera : std::string_view(layer.perspectiveCamera));
  } else if (!BuildEffectChain(ctx, layer, general, parsed)) {
    TakeOffMesh(ctx, node);
    return false;
  }
  if (layer.readByOthers) AddComposite(ctx, layer, *node);
  BindTintAndAlpha(ctx, layer);
  RegisterFlags(ctx, layer, *node);
  RegisterCursorHitMask(ctx, layer);
  return true;
}

}  // namespace zadaradud
