#include "Scene/Parse/Layers/LoadModelEntry.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "Runtime/Events/CursorEvents.h"
#include "Runtime/Layers/LayerFlags.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Lighting/ShadowPlanning.h"
#include "Scene/Parse/Layers/AddLayer.h"
#include "Scene/Parse/Layers/LayerPuppet.h"
#include "Scene/Parse/LazyParseContext.h"
#include "Scene/Parse/Materials/DrivenMaterialConstants.h"
#include "Scene/Parse/Materials/FlushPendingMetalTranslations.h"
#include "Scene/Parse/Materials/LoadMaterial.h"
#include "Scene/Parse/Materials/ShadowParseInputs.h"
#include "Scene/Parse/Models/ModelMaterials.h"
#include "Scene/Parse/Models/MorphImages.h"
#include "Scene/Parse/Models/ShadowCasterSlots.h"
#include "Scene/Parse/Models/WPMdlParser.h"
#include "Scene/Parse/wpscene/WPModelObject.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

// A mesh of the model that has vertices. Slots, submeshes and materials go in step.
struct Slot {
  std::optional<wpscene::WPMaterial> material;  // nothing when it couldn't be loaded
  LoadedMaterial loaded;
  WPShaderValueData data;  // what its draws have in common with those of its shadow
};

Slot LoadSlot(ParseContext& ctx, const std::string& path, const WPMdl& model, std::size_t index, SceneMesh& mesh) {
  Slot slot{.material = ReadModelMaterial(*ctx.vfs, model.meshes[index].material)};
  slot.data.morphSelector = static_cast<std::int32_t>(index);
  SceneMaterial material;
  if (slot.material) WPMdlParser::AddPuppetMatInfo(*slot.material, model, index);
  if (!slot.material || !LoadMaterial(ctx, *slot.material, material, slot.loaded)) {
    ZLOG_ERROR("model '%s': the material '%s' cannot be loaded", path.c_str(), model.meshes[index].material.c_str());
    slot.material.reset();
    (*mesh.submeshes)[mesh.materials.size()].drawRanges = {{0, 0}};
  }
  mesh.AddMaterial(std::move(material));
  return slot;
}

// How many of the loaded slots got none.
std::size_t AddShadowCasters(ParseContext& ctx, SceneNode& node, const std::vector<Slot>& slots) {
  std::size_t failed = 0;
  for (std::size_t i = 0; i < slots.size(); ++i) {
    if (!slots[i].material) continue;
    const std::optional<wpscene::WPMaterial> record = ShadowCasterMaterial(*ctx.vfs, *slots[i].material);
    SceneMaterial caster;
    LoadedMaterial loaded;
    if (!record || !LoadMaterial(ctx, *record, caster, loaded)) {
      ++failed;
      continue;
    }
    const std::uint32_t pass = PutShadowCaster(node, i, slots.size(), std::move(caster));
    if (ctx.shaderValueUpdater) ctx.shaderValueUpdater->SetNodeData(&node, pass, slots[i].data);
  }
  return failed;
}

// The casters are compiled for the scene's lights, so they are made anew whenever those change.
void PrepareForLaterShadows(ParseContext& ctx, const std::shared_ptr<SceneNode>& node, std::vector<Slot> slots) {
  auto prepare = [source = LazyBuildSource{ctx.scene, ctx.vfs, ShadowParseInputs(ctx)}, weakNode = std::weak_ptr(node),
                  slots = std::move(slots)] {
    const std::shared_ptr<Scene> scene = source.scene.lock();
    const std::shared_ptr<SceneNode> alive = weakNode.lock();
    if (!scene || !alive || !alive->mesh) return;
    const LazyShaderParseScope scope(source.inputs->layerIndex);
    ParseContext later = MakeLazyParseContext(scene, *source.vfs, *source.inputs);
    later.shadowCasting = later.buildingShadowVariant = true;
    AddShadowCasters(later, *alive, slots);
    FlushPendingMetalTranslations(*scene);
  };
  ctx.scene->shadows.casterPreparations.push_back(
      {node, std::move(prepare), node->castShadow && ctx.shadowCasting, ShadowVariantKeyOf(*ctx.scene)});
}

void RegisterSlot(ParseContext& ctx, const ParsedLayer& layer, std::uint32_t pass, Slot& slot) {
  slot.data.parallaxDepth = layer.node->parallaxDepth;
  slot.data.puppetLayer = layer.puppetLayer;
  if (ctx.shaderValueUpdater) {
    WPShaderValueData data = slot.data;
    data.textureBindings.assign(slot.loaded.targetBindings.begin(), slot.loaded.targetBindings.end());
    ctx.shaderValueUpdater->SetNodeData(layer.node.get(), pass, data);
  }
  if (slot.material)
    RegisterDrivenMaterialConstants(ctx, layer.node->mesh->materials[pass], *slot.material, slot.loaded.info,
                                    layer.name);
}

bool ReadModel(ParseContext& ctx, const std::string& path, WPMdl& model) {
  const auto isEmpty = [](const WPMdl::Mesh& mesh) { return mesh.positions.empty(); };
  if (!WPMdlParser::Parse(path, *ctx.vfs, model) || std::ranges::all_of(model.meshes, isEmpty)) {
    ZLOG_ERROR("model '%s' cannot be read or has no vertices", path.c_str());
    return false;
  }
  RegisterPuppetMorphImages(model, ctx.scene->imageSource.get(), path, false);
  return true;
}

}  // namespace

bool LoadModelEntry(ParseContext& ctx, std::size_t index, const nlohmann::json& json, const EntryPlan& plan) {
  wpscene::WPModelObject object;
  if (!object.FromJson(json)) {
    ZLOG_ERROR("model object %d names no model", object.id);
    return false;
  }
  WPMdl model;
  if (!ReadModel(ctx, object.model, model)) return false;

  const auto mesh = std::make_shared<SceneMesh>(MeshUpdate::Static);
  WPMdlParser::GenPuppetMesh(*mesh, model, false);
  std::vector<Slot> slots;
  for (std::size_t i = 0; i < model.meshes.size(); ++i)
    if (!model.meshes[i].positions.empty()) slots.push_back(LoadSlot(ctx, object.model, model, i, *mesh));
  ctx.multisampledModels = true;

  ParsedLayer& layer = AddLayer(ctx, index, json, plan);
  SceneNode& node = *layer.node;
  const SceneCamera* const camera = ctx.scene->mainCamera;
  node.AddMesh(mesh);
  node.castShadow = object.castshadow;
  if (object.perspective || (camera && camera->projection.perspective)) node.SetCamera("global_perspective");
  StartPuppet(ctx, layer, model, WPPuppetLayer::CompositionKind::Model, object.animationLayers,
              object.animationLayerJson);
  layer.puppetLayer.setRootMotion(object.rootmotion);
  for (std::uint32_t i = 0; i < slots.size(); ++i) RegisterSlot(ctx, layer, i, slots[i]);
  OfferToParticles(ctx, layer, model);
  if (SceneRuntimeContext* const runtime = ctx.scene->runtime.get()) {
    runtime->cursor->SetNodeCursorTarget(layer.name, true, object.solid, object.disablepropagation);
    runtime->flags->RegisterModelFlags(layer.name, object.rootmotion, object.castshadow);
    if (const std::optional<Box> bounds = ModelBounds(model)) runtime->layers->RegisterNodeBox(layer.name, *bounds);
  }

  if (ctx.shadowCasting && object.castshadow)
    for (std::size_t failed = AddShadowCasters(ctx, node, slots); failed > 0; --failed)
      ZLOG_ERROR("model '%s': its shadow caster cannot be loaded", object.model.c_str());
  if (ctx.shadowsActive) PrepareForLaterShadows(ctx, layer.node, std::move(slots));
  return true;
}

}  // namespace zadaradud
