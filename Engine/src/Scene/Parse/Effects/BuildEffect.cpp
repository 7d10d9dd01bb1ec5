#include "Scene/Parse/Effects/BuildEffect.h"

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

#include "Runtime/Layers/EffectCards.h"
#include "Runtime/Layers/EffectObjects.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/SettingValues.h"
#include "Scene/Parse/Effects/EffectBuffers.h"
#include "Scene/Parse/Materials/DrivenMaterialConstants.h"
#include "Scene/Parse/Materials/LayerTextureRef.h"
#include "Scene/Parse/Materials/LoadMaterial.h"
#include "Scene/Parse/Materials/MaterialConstants.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/wpscene/WPImageObject.h"
#include "Scene/Scene.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

using wpscene::WPImageEffect;
using wpscene::WPMaterial;

constexpr std::int32_t kLastTextureSlot = 12;

struct PlannedPass {
  WPMaterial material;
  std::string target;
  std::string path;
};

struct LoadedPass {
  std::shared_ptr<SceneNode> node;
  bool tinted = false;
  LoadedMaterial loaded;

  const std::shared_ptr<SceneMaterial>& material() const { return node->mesh->materials.front(); }
};

void BindBuffers(const wpscene::WPMaterialPass& pass, const EffectBuffers& buffers,
                 std::vector<std::string>& textures) {
  for (const wpscene::WPMaterialPassBindItem& bind : pass.bind) {
    if (bind.index < 0 || bind.index > kLastTextureSlot) continue;
    const std::string* const target = Find(buffers.targets, bind.name);
    if (!target) {
      ZLOG_INFO("effect pass binds the unknown buffer '%s'", bind.name.c_str());
      continue;
    }
    const auto slot = static_cast<std::size_t>(bind.index);
    if (slot >= textures.size()) textures.resize(slot + 1);
    textures[slot] = *target;
  }
}

PlannedPass PlanPass(const WPImageEffect& effect, std::size_t index, const EffectBuffers& buffers,
                     const PingPong& pictures, std::int32_t layerId) {
  PlannedPass plan{effect.materials[index], pictures.write, {}};
  if (index < effect.materialPaths.size()) plan.path = effect.materialPaths[index];
  const wpscene::WPMaterialPass* const pass = index < effect.passes.size() ? &effect.passes[index] : nullptr;
  if (pass) {
    plan.material.MergePass(*pass);
    if (const std::string* target = Find(buffers.targets, pass->target)) plan.target = *target;
  }

  std::vector<std::string>& textures = plan.material.textures;
  for (std::string& name : textures)
    if (IsOwnEffectChainInput(name, layerId)) name = pictures.read;
  if (pass) BindBuffers(*pass, buffers, textures);
  if (textures.empty()) textures.emplace_back();
  if (textures[0].empty()) textures[0] = pictures.read;
  return plan;
}

// Shaders of the engine that show a picture in the layer's colour. A wallpaper's effect means them to hand the picture
// on, which has that colour already, or gets it at the end of the chain.
bool ShowsLayerColour(std::string_view shader) {
  return shader == "util/effectpassthrough" || shader == "genericimage2" || shader == "solidlayer";
}

// Without a node when the material doesn't load.
LoadedPass LoadPass(ParseContext& ctx, const EffectOwner& owner, const PlannedPass& plan, const PingPong& pictures,
                    const EffectOptions& options) {
  LoadedPass pass;
  SceneMaterial material;
  MaterialLoadOptions load;
  load.deferFog = options.deferFog || owner.fullscreen;
  if (options.readsPrevious) load.firstTexture = pictures.read;
  if (!LoadMaterial(ctx, plan.material, material, pass.loaded, load)) return pass;

  material.ownUserAlpha = !options.puppet;
  pass.tinted = options.tinted && !(options.listed && ShowsLayerColour(plan.material.shader));
  if (pass.tinted)
    SetLayerTint(ctx, material, owner.object);
  else
    SetNeutralTint(material);
  LoadStaticMaterialConstants(material, plan.material, pass.loaded.info, false, MaterialConstantWrite::Overlay);
  material.blendMode = BlendMode::Normal;

  pass.node = std::make_shared<SceneNode>();
  pass.node->AddMesh(std::make_shared<SceneMesh>(MeshUpdate::Static));
  pass.node->mesh->AddMaterial(std::move(material));
  return pass;
}

void RegisterPass(ParseContext& ctx, const EffectOwner& owner, const PlannedPass& plan, const LoadedPass& pass,
                  const EffectOptions& options) {
  SetPassData(ctx, owner, *pass.node, 0, pass.loaded, options);
  RegisterDrivenMaterialConstants(ctx, pass.material(), plan.material, pass.loaded.info, owner.name);
  if (pass.tinted) owner.materials.push_back(pass.material());
}

bool SetsUserAlpha(const WPMaterial& record, const WPShaderInfo& info) {
  return std::ranges::any_of(record.constantshadervalues, [&info](const auto& constant) {
    const std::string* const uniform = Find(info.aliases, constant.first);
    return (uniform ? *uniform : constant.first) == "g_UserAlpha";
  });
}

std::vector<SceneImageEffect::Function> MakeFunctions(const WPImageEffect& effect, const EffectBuffers& buffers) {
  std::vector<SceneImageEffect::Function> functions;
  for (const wpscene::WPEffectFunction& described : effect.functions) {
    SceneImageEffect::Function& function = functions.emplace_back();
    function.name = described.name;
    for (const std::uint32_t index : described.fbos) {
      if (index >= effect.fbos.size()) continue;
      const auto [r, g, b, a] = effect.fbos[index].clear;
      function.clears.push_back({buffers.inOrder[index], {r, g, b, a}});
    }
  }
  return functions;
}

// A swap whose target is read again before it is written needs both pictures, and a third target to go through.
void AddSwap(Scene& scene, const std::string& target, const std::string& source, std::int32_t beforePass,
             bool targetIsRead, std::vector<SceneImageEffect::Command>& commands) {
  const auto copy = [&](const std::string& to, const std::string& from) { commands.push_back({to, from, beforePass}); };
  const SceneRenderTarget* const described = Find(scene.renderTargets, target);
  if (!targetIsRead || !described) return copy(source, target);
  const std::string between = target + "_swap";
  scene.renderTargets.insert_or_assign(between, SceneRenderTarget(*described));
  copy(between, source);
  copy(source, target);
  copy(target, between);
}

std::vector<SceneImageEffect::Command> LowerEffectCommands(Scene& scene, const WPImageEffect& effect,
                                                           const EffectBuffers& buffers) {
  std::vector<SceneImageEffect::Command> commands;
  for (const wpscene::WPEffectCommand& command : effect.commands) {
    if (command.command != "copy" && command.command != "swap") {
      ZLOG_ERROR("Unknown effect command: %s", command.command.c_str());
      continue;
    }
    const std::string* const target = Find(buffers.targets, command.target);
    const std::string* const source = Find(buffers.targets, command.source);
    if (!target || !source) {
      ZLOG_ERROR("Unknown effect command dst or src: %s %s", command.target.c_str(), command.source.c_str());
      continue;
    }
    const auto beforePass = static_cast<std::int32_t>(command.afterPass);
    if (command.command == "copy")
      commands.push_back({*target, *source, beforePass});
    else
      AddSwap(scene, *target, *source, beforePass, EffectReadsBeforeWriting(effect, command.target, command.afterPass),
              commands);
  }
  return commands;
}

void RegisterWithScripts(SceneRuntimeContext& runtime, const EffectOwner& owner, const WPImageEffect& effect,
                         const std::shared_ptr<SceneImageEffect>& made, std::vector<EffectMaterialPass> passes,
                         bool listed) {
  if (!effect.visibleScripted && !listed) return;
  std::string id =
      runtime.effects->RegisterEffectObject(owner.name, made, effect.instanceName, std::move(passes), listed);
  if (effect.visibleScripted)
    runtime.cards->RegisterEffectVisibility(
        made, ResolveBoolSetting(runtime, effect.visibleSetting, owner.name, -1, std::move(id)));
}

}  // namespace

void SetPassData(ParseContext& ctx, const EffectOwner& owner, SceneNode& pass, std::uint32_t material,
                 const LoadedMaterial& loaded, const EffectOptions& options) {
  if (!ctx.shaderValueUpdater) return;
  WPShaderValueData data;
  data.layerNode = data.ownerNode = owner.node.get();
  data.effectArea = &owner.chain->area;
  data.parallaxDepth = {owner.object.parallaxDepth[0], owner.object.parallaxDepth[1]};
  data.textureBindings.assign(loaded.targetBindings.begin(), loaded.targetBindings.end());
  data.altModelScale = options.modelScale;
  if (options.puppet) data.puppetLayer = *options.puppet;
  ctx.shaderValueUpdater->SetNodeData(&pass, material, data);
}

std::shared_ptr<SceneImageEffect> BuildEffect(ParseContext& ctx, const EffectOwner& owner, const WPImageEffect& effect,
                                              std::size_t position, const EffectOptions& options) {
  const PingPong pictures(owner.chainKey);
  const EffectPlace place{owner.object.id, position, owner.size, owner.fullscreen, options.uniqueBuffers};
  const EffectBuffers buffers = MakeEffectBuffers(ctx, effect, place, pictures);
  owner.chain->buffers.insert(owner.chain->buffers.end(), buffers.inOrder.begin(), buffers.inOrder.end());

  std::vector<PlannedPass> plans;
  for (std::size_t i = 0; i < effect.materials.size(); ++i)
    plans.push_back(PlanPass(effect, i, buffers, pictures, owner.object.id));
  std::vector<LoadedPass> passes;
  for (const PlannedPass& plan : plans) {
    passes.push_back(LoadPass(ctx, owner, plan, pictures, options));
    if (!passes.back().node) return nullptr;
  }
  if (passes.empty()) return nullptr;

  // Registered only now that nothing fails any more: the registrations outlive the nodes of a half-built effect.
  const auto made = std::make_shared<SceneImageEffect>();
  std::vector<EffectMaterialPass> scriptPasses;
  for (std::size_t i = 0; i < passes.size(); ++i) {
    RegisterPass(ctx, owner, plans[i], passes[i], options);
    made->passes.push_back({.target = plans[i].target, .node = passes[i].node, .tinted = passes[i].tinted});
    const WPShaderInfo& info = passes[i].loaded.info;
    made->ownAlpha |= SetsUserAlpha(plans[i].material, info);
    scriptPasses.push_back({passes[i].node, passes[i].material(), info.aliases, plans[i].path, info.radianAliases});
  }
  made->functions = MakeFunctions(effect, buffers);
  made->commands = LowerEffectCommands(*ctx.scene, effect, buffers);
  made->visible = effect.visible;
  if (ctx.scene->runtime)
    RegisterWithScripts(*ctx.scene->runtime, owner, effect, made, std::move(scriptPasses), options.listed);
  owner.chain->AddEffect(made);
  return made;
}

}  // namespace zadaradud
