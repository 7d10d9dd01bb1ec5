#include "Scene/Parse/WPSceneParser.h"

#include <algorithm>
#include <chrono>
#include <exception>
#include <functional>
#include <memory>
#include <nlohmann/json.hpp>
#include <stdexcept>
#include <utility>
#include <vector>

#include "Runtime/Layers/SoundLayers.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Lighting/ShadowPlanning.h"
#include "Scene/Parse/Layers/BuildLayers.h"
#include "Scene/Parse/Layers/LayerTree.h"
#include "Scene/Parse/Layers/LinkedPictures.h"
#include "Scene/Parse/Layers/PassthroughCards.h"
#include "Scene/Parse/Layers/PlanEntries.h"
#include "Scene/Parse/Layers/QuadMesh.h"
#include "Scene/Parse/Materials/ExternalMaterials.h"
#include "Scene/Parse/Materials/FlushPendingMetalTranslations.h"
#include "Scene/Parse/Materials/LayerTextureRef.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/ParseSession.h"
#include "Scene/Parse/Particles/LoadParticleEntry.h"
#include "Scene/Parse/PostProcessing/Bloom.h"
#include "Scene/Parse/PostProcessing/CameraFade.h"
#include "Scene/Parse/PostProcessing/ColourOptions.h"
#include "Scene/Parse/PostProcessing/SceneTargetChanges.h"
#include "Scene/Parse/RuntimeFactories.h"
#include "Scene/Parse/SceneFrame.h"
#include "Scene/Parse/SceneRuntime.h"
#include "Scene/Parse/SceneSettings.h"
#include "Scene/Parse/SceneView.h"
#include "Scene/Parse/Shaders/WPShaderParser.h"
#include "Scene/Parse/Textures/RuntimeImageSource.h"
#include "Scene/Parse/Textures/WPTexImageParser.h"
#include "Scene/Parse/UserChoices.h"
#include "Scene/Parse/Volumetrics/BuildVolumetrics.h"
#include "Scene/Parse/wpscene/AssetJson.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Parse/wpscene/WPScene.h"
#include "Scene/Particle/ParticleSystem.h"
#include "Scene/Scene.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

using nlohmann::json;

class ShaderSession {
 public:
  ShaderSession() { WPShaderParser::BeginShaderSession(); }
  ~ShaderSession() { WPShaderParser::EndShaderSession(); }
  ShaderSession(const ShaderSession&) = delete;
  ShaderSession& operator=(const ShaderSession&) = delete;
};

bool ReadSceneDocument(const std::string& text, json& document) {
  if (!wpscene::ParseBoundedJson(text, document) || !document.is_object()) {
    ZLOG_ERROR("the scene file is not a JSON document with an object at its top");
    return false;
  }
  if (!wpscene::Member(document, "objects").is_array()) {
    ZLOG_ERROR("the scene file has no list of objects");
    return false;
  }
  return true;
}

std::shared_ptr<Scene> MakeScene(const SceneParseRequest& request, const fs::VFS& vfs, bool perspective) {
  auto scene = std::make_shared<Scene>();
  scene->sceneId = request.sceneId;
  scene->sourcePath = request.sourcePath;
  scene->imageSource = std::make_unique<RuntimeImageSource>(std::make_unique<WPTexImageParser>(&vfs, ProbeClip));
  scene->shaderValueUpdater = std::make_unique<WPShaderValueUpdater>(*scene, std::chrono::system_clock::now);
  scene->particles = std::make_shared<ParticleSystem>(*scene);
  scene->quad.submeshes->push_back(MakeQuad(kFullQuadPositions, kFullQuadCoordinates));
  scene->usesPerspectiveCamera = perspective;
  scene->followsSurface = perspective;
  return scene;
}

void StartContext(ParseContext& ctx, std::shared_ptr<Scene> scene, fs::VFS& vfs, const json& objects,
                  const wpscene::WPScene& record) {
  ctx.shaderValueUpdater = static_cast<WPShaderValueUpdater*>(scene->shaderValueUpdater.get());
  ctx.scene = std::move(scene);
  ctx.vfs = &vfs;
  ctx.objects = &objects;
  ctx.orthographic = record.general.orthogonal;
  ctx.orthographicSized = record.general.orthogonalSized;
  constexpr std::uint32_t kFirstModernVersion = 5;
  ctx.legacyScene = static_cast<std::uint32_t>(record.version) < kFirstModernVersion;
}

void FindParticleDependencies(ParseContext& ctx) {
  for (const json& object : *ctx.objects) {
    for (const json& dependency : wpscene::ListMember(object, "dependencies")) {
      const json& type = wpscene::Member(dependency, "type");
      const auto id = wpscene::ReadExactInteger(wpscene::Member(dependency, "id"));
      if (!id || (type != "emitterimage" && type != "collisionmodel")) continue;
      ctx.dependencyIds.insert(*id);
      if (type == "emitterimage") ctx.emitterImageIds.insert(*id);
    }
  }
}

void NoteWhatObjectsUse(ParseContext& ctx, const std::vector<LayerTextureRef>& references,
                        const ScriptSources& scripts) {
  for (const LayerTextureRef& reference : references)
    if (reference.layer != 0) ctx.textureReferencedIds.insert(reference.layer);
  ctx.getEffectUsed = ctx.scene->runtime && MentionedIn(scripts, "getEffect");
  ctx.multisampledModels = ctx.scene->requestedMsaa > 1 && std::ranges::any_of(*ctx.objects, [](const json& object) {
                             return !wpscene::Member(object, "model").is_null();
                           });
}

void PlanShadows(ParseContext& ctx) {
  Scene& scene = *ctx.scene;
  scene.shadows.flat = ctx.orthographic;
  scene.shadows.cookiesUsed = scene.lightConfig.spotCookie + scene.lightConfig.spotShadowCookie != 0;
  if (ctx.shadowsActive)
    RefreshSceneShadows(scene);
  else if (scene.shadows.cookiesUsed)
    PlanSceneShadows(scene, ctx.orthographic);
}

void AddVolumetricLight(ParseContext& ctx) {
  if (ctx.scene->volumetricsQuality == 0 || ctx.scene->lights.empty()) return;
  if (!BuildVolumetrics(ctx)) throw std::runtime_error("Volumetrics needs its utility materials");
  InstallVolumetrics(ctx);
}

std::shared_ptr<BloomBindings> AddBloom(ParseContext& ctx, const wpscene::WPSceneGeneral& general, bool wanted) {
  const std::shared_ptr<BloomBindings> bindings = BindBloomSettings(ctx, general);
  try {
    BuildBloom(ctx, general, wanted && !ctx.objects->empty(), bindings);
  } catch (const std::exception& e) {
    ZLOG_ERROR("the scene is drawn without bloom: %s", e.what());
  }
  return bindings;
}

void HandOverFindings(Scene& scene, const std::vector<LayerTextureRef>& references, const LayerObjectIndex& index) {
  for (const LayerTextureRef& reference : references) scene.compositeLayers.insert(reference.layer);
  scene.nativeRefusal = ClassifyLayerTextureReferences(references, index);
}

void HandOverFailures(Scene& scene) {
  scene.shaderFailures = std::exchange(g_shader_failures, {});
  scene.missingFiles = std::exchange(g_missing_files, {});
}

}  // namespace

std::shared_ptr<Scene> WPSceneParser::Parse(const SceneParseRequest& request, const std::string& text, fs::VFS& vfs,
                                            audio::SoundManager& sounds) {
  json document;
  if (!ReadSceneDocument(text, document)) return nullptr;
  if (request.propertyValues) TakeUserChoices(document, *request.propertyValues);
  const json& objects = document["objects"];
  const ParseSession session;
  const ShaderSession shaders;
  wpscene::WPScene record;
  record.FromJson(document, request.packageVersion);
  const wpscene::WPSceneGeneral& general = record.general;

  const std::shared_ptr<Scene> scene = MakeScene(request, vfs, !general.orthogonal);
  ParseContext ctx;
  StartContext(ctx, scene, vfs, objects, record);
  ctx.sounds = &sounds;

  // What becomes of each object.
  const LayerObjectIndex index = BuildLayerObjectIndex(objects);
  g_parse_layer_index = &index;
  const json withMaterials = WithExternalMaterials(objects, vfs);
  ScriptSources scripts;
  CollectScriptSources(document, scripts);
  ctx.scripted = !scripts.empty();
  FindParticleDependencies(ctx);
  std::vector<EntryPlan> plans =
      PlanEntries(objects, {ctx.dependencyIds, DeclaresReflectionTexture(withMaterials), ctx.scripted});

  // The scene around the layers.
  SizeCanvas(ctx, general, plans);
  StartRuntime(*scene, request);
  const bool bloom = SettleQuality(ctx, request, general);
  ApplySceneSettings(ctx, general);
  DecideShadows(ctx);
  scene->shaderValueUpdater->SetUserMouseParallax(request.userOptions.mouseParallax);
  FollowSchemeBorderColor(*scene);
  const std::vector<LayerTextureRef> references = CollectLayerTextureRefs(withMaterials, index, &vfs);
  NoteWhatObjectsUse(ctx, references, scripts);
  SetUpView(ctx, request, record);

  BuildLayers(ctx, general, plans);

  // What needs all layers.
  LinkLayers(ctx);
  if (scene->runtime) scene->runtime->sounds->FollowVisibility();
  AttachLayersToPuppets(ctx);
  LayOutPassthroughCards(ctx);
  AlignEffectOutputs(ctx);
  PlanShadows(ctx);
  ApplyDefaultDepthTarget(ctx);
  AddVolumetricLight(ctx);
  RunQueued(ctx.deferredWork);
  PrewarmParticles(ctx);

  // Post-processing, in the order drawn.
  const std::shared_ptr<BloomBindings> bloomBindings = AddBloom(ctx, general, bloom);
  AddColourOptions(ctx, request.userOptions);
  BuildCameraFade(ctx, general.camerafade);

  HandOverFindings(*scene, references, index);
  MakeLinkedPictures(ctx);
  FlushPendingMetalTranslations(*scene);
  HandOverFailures(*scene);
  HandOverLayers(ctx, scripts);
  InstallRuntimeFactories(ctx, request, index, general, plans, bloomBindings);
  RunQueued(ctx.finishWork);
  AddLiveSceneUniformMaterials(*scene);
  StartSceneScripts(ctx, wpscene::Member(document, "general"));
  return scene;
}

std::shared_ptr<Scene> WPSceneParser::Parse(std::string_view sceneId, const std::string& text, fs::VFS& vfs,
                                            audio::SoundManager& sounds) {
  SceneParseRequest request;
  request.sceneId = sceneId;
  return Parse(request, text, vfs, sounds);
}

}  // namespace zadaradud
