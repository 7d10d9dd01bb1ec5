#include "Scene/Parse/Volumetrics/BuildVolumetrics.h"

#include <algorithm>
#include <utility>

#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Lighting/UpdateSceneVolumetrics.h"
#include "Scene/Parse/Layers/QuadMesh.h"
#include "Scene/Parse/LazyParseContext.h"
#include "Scene/Parse/Materials/FlushPendingMetalTranslations.h"
#include "Scene/Parse/Materials/LoadMaterial.h"
#include "Scene/Parse/Materials/ShadowParseInputs.h"
#include "Scene/Parse/Materials/UtilityMaterial.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/PostProcessing/BuildBloomPass.h"
#include "Scene/Parse/SceneSettings.h"
#include "Scene/Parse/Volumetrics/LightVolumes.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/TargetNames.h"
#include "Scene/Uniforms/WPShaderValueUpdater.h"

namespace zadaradud {
namespace {

const std::string kSceneDepth(kVolumetricsDepthTarget);
const std::string kVolumeDepth = "_rt_volumetricsSingle";
const std::string kLightBuffer = "_rt_volumetricsLightBuffer";
const std::string kBlurBuffer = "_rt_volumetricsLightBufferB";
const std::string kNoShadow = "_rt_volumetricsShadowFar";  // stands in for the atlas, for a light without a tile

enum class Side { Back, Front, FullScreen };

bool Glows(const SceneLight& light) {
  return light.Has(SceneLight::kCastVolumetrics) && (light.kind == LightKind::Point || light.kind == LightKind::Spot);
}

SceneRenderTarget OnePixelOfDepth(float depth) {
  return {.width = 1,
          .height = 1,
          .format = TextureFormat::Depth32f,
          .fixedResolution = true,
          .clearColor = {depth, depth, depth, depth}};
}

SceneRenderTarget ShareOfOutput(const SceneRenderTarget* output, double scale, TextureFormat format) {
  const auto side = [scale](std::int32_t whole) { return std::max(static_cast<std::int32_t>(whole * scale), 1); };
  const bool depth = format == TextureFormat::Depth32f;
  return {.width = side(output ? output->width : 1),
          .height = side(output ? output->height : 1),
          .clearOnFirstUse = !depth,
          .screenBound = true,
          .screenRoot = true,
          .scale = scale,
          .format = format,
          .clearColor = depth ? Vector4f{1, 1, 1, 1} : Vector4f{}};
}

void ForgetVolumetricNodes(Scene& scene) {
  IShaderValueUpdater* const updater = scene.shaderValueUpdater.get();
  if (!updater) return;
  for (const SceneVolumetricLight& volume : scene.volumetricLights)
    for (const auto& node : {volume.backNode, volume.frontNode, volume.fullScreenNode}) updater->ForgetNode(node.get());
  if (!scene.volumetricsPostProcess) return;
  for (const auto& step : scene.volumetricsPostProcess->steps)
    if (const auto* pass = std::get_if<ScenePostProcessPass>(&step)) updater->ForgetNode(pass->node.get());
}

void ReplaceVolumetrics(Scene& scene, std::vector<SceneVolumetricLight> volumes,
                        std::shared_ptr<ScenePostProcess> last) {
  ForgetVolumetricNodes(scene);
  scene.volumetricLights = std::move(volumes);
  scene.volumetricsPostProcess = std::move(last);
  scene.volumetricsDirty = false;
}

void RemoveVolumetrics(Scene& scene) {
  ReplaceVolumetrics(scene, {}, nullptr);
  for (const std::string& target : {kSceneDepth, kVolumeDepth, kLightBuffer, kBlurBuffer, kNoShadow})
    scene.renderTargets.erase(target);
}

// One build. What it changed in the scene is taken back unless it is handed over.
class VolumetricsBuild {
 public:
  explicit VolumetricsBuild(ParseContext& ctx)
      : ctx_(ctx),
        scene_(*ctx.scene),
        blurred_(scene_.volumetricsQuality <= 2),
        // Glows are built anew when the shadows change, so their materials need no variants.
        wasBuildingVariant_(std::exchange(ctx.buildingShadowVariant, true)) {}
  ~VolumetricsBuild() {
    RunUndo(undo_);
    ctx_.buildingShadowVariant = wasBuildingVariant_;
  }

  void addTargets() {
    const SceneRenderTarget* const output = scene_.FindRenderTarget(kOutputTarget);
    const double scale = blurred_ ? 0.125 : 0.25;
    const SceneRenderTarget sceneDepth =
        output && !output->hasDepth ? OnePixelOfDepth(1) : ShareOfOutput(output, 1, TextureFormat::Depth32f);
    const SceneRenderTarget volumeDepth = ShareOfOutput(output, scale, TextureFormat::Depth32f);
    const SceneRenderTarget light =
        ShareOfOutput(output, scale, scene_.hdr ? TextureFormat::Rgba16f : TextureFormat::Rgba8);
    PutSceneRenderTarget(scene_, undo_, kSceneDepth, sceneDepth);
    PutSceneRenderTarget(scene_, undo_, kVolumeDepth, volumeDepth);
    PutSceneRenderTarget(scene_, undo_, kLightBuffer, light);
    if (blurred_) PutSceneRenderTarget(scene_, undo_, kBlurBuffer, light);
  }

  bool addLights(const std::vector<const SceneLight*>& lights) {
    volumes_.reserve(lights.size());  // the updater points at the records
    for (const SceneLight* light : lights) {
      SceneVolumetricLight& volume = volumes_.emplace_back();
      volume.light = light;
      volume.shadowed = scene_.shadowQuality != 0 && light->Has(SceneLight::kCastShadow);
      if (!(volume.backNode = makeNode(volume, Side::Back, "volumetrics_back", CullMode::Front)) ||
          !(volume.frontNode = makeNode(volume, Side::Front, "volumetrics_front", CullMode::Back)) ||
          !(volume.fullScreenNode = makeNode(volume, Side::FullScreen, "volumetrics_fullscreen", CullMode::None)))
        return false;
    }
    return true;
  }

  bool addLastPasses() {
    if (blurred_ && !(addPass("volumetrics_blur_h", kLightBuffer, kBlurBuffer) &&
                      addPass("volumetrics_blur_v", kBlurBuffer, kLightBuffer)))
      return false;
    return addPass("volumetrics_combine", kLightBuffer, std::string(kOutputTarget));
  }

  void handOver() {
    undo_.clear();
    ReplaceVolumetrics(scene_, std::move(volumes_), std::move(lastPasses_));
    UpdateSceneVolumetrics(scene_);
    for (const SceneVolumetricLight& volume : scene_.volumetricLights)
      for (const auto& node : {volume.backNode, volume.frontNode, volume.fullScreenNode})
        AddLiveSceneUniformMaterials(scene_, *node);
  }

 private:
  std::string shadowTexture(const SceneVolumetricLight& volume) {
    if (!volume.shadowed) return {};
    const std::vector<ShadowView>& views = scene_.shadows.views;
    if (std::ranges::find(views, volume.light, &ShadowView::light) != views.end()) return kShadowAtlas;
    if (!scene_.renderTargets.contains(kNoShadow)) PutSceneRenderTarget(scene_, undo_, kNoShadow, OnePixelOfDepth(0));
    return kNoShadow;
  }

  void describe(const SceneVolumetricLight& volume, Side side, wpscene::WPMaterial& record) {
    const SceneLight& light = *volume.light;
    record.combos["QUALITY"] = scene_.volumetricsQuality;
    record.combos["POINTLIGHT"] = light.kind == LightKind::Point;
    record.combos["LIGHTS_SHADOW_MAPPING_QUALITY"] = scene_.shadowQuality;
    if (side == Side::Back) return;
    if (side == Side::FullScreen) record.combos["FULLSCREEN"] = 1;
    if (light.Has(SceneLight::kUseCookie)) record.combos["COOKIE"] = 1;
    if (volume.shadowed) record.combos["SHADOW"] = 1;
    record.textures = {shadowTexture(volume), kSceneDepth, light.cookie, kVolumeDepth};
  }

  std::shared_ptr<SceneNode> makeNode(const SceneVolumetricLight& volume, Side side, const std::string& name,
                                      CullMode cull) {
    std::optional<wpscene::WPMaterial> record = ReadUtilityMaterial(*ctx_.vfs, name);
    if (!record) return nullptr;
    describe(volume, side, *record);
    SceneMaterial material;
    LoadedMaterial loaded;
    if (!LoadMaterial(ctx_, *record, material, loaded, {.reverseDepth = false})) return nullptr;
    material.cull = cull;

    const auto node = std::make_shared<SceneNode>("__" + name);
    node->AddMesh(std::make_shared<SceneMesh>(MeshUpdate::Static));
    node->mesh->submeshes->push_back(side == Side::FullScreen ? MakeQuad(kFullQuadPositions, kFullQuadCoordinates)
                                                              : MakeLightVolume(*volume.light));
    node->mesh->AddMaterial(std::move(material));
    if (WPShaderValueUpdater* const updater = ctx_.shaderValueUpdater) {
      WPShaderValueData data;
      data.volumetricLight = &volume;
      data.textureBindings.assign(loaded.targetBindings.begin(), loaded.targetBindings.end());
      updater->SetNodeData(node.get(), data);
      undo_.push_back([updater, node] { updater->ForgetNode(node.get()); });
    }
    return node;
  }

  bool addPass(const std::string& material, const std::string& input, const std::string& output) {
    const auto pass = BuildBloomPass(ctx_, material, {input}, output, 0, {}, nullptr, {}, &undo_);
    if (pass) lastPasses_->steps.emplace_back(*pass);
    return pass.has_value();
  }

  ParseContext& ctx_;
  Scene& scene_;
  const bool blurred_;  // the finer buffer of the higher qualities does without
  const bool wasBuildingVariant_;
  std::vector<SceneVolumetricLight> volumes_;
  std::shared_ptr<ScenePostProcess> lastPasses_ = std::make_shared<ScenePostProcess>();
  UndoList undo_;
};

}  // namespace

bool BuildVolumetrics(ParseContext& ctx) {
  Scene& scene = *ctx.scene;
  std::vector<const SceneLight*> lights;
  for (const auto& light : scene.lights)
    if (light && Glows(*light)) lights.push_back(light.get());
  scene.volumetricLightCount = lights.size();
  std::erase_if(lights, [](const SceneLight* light) { return !light->node || !light->node->VisibleInTree(); });
  if (scene.volumetricsQuality == 0 || lights.empty()) {
    RemoveVolumetrics(scene);
    return true;
  }

  VolumetricsBuild build(ctx);
  build.addTargets();
  if (!build.addLights(lights) || !build.addLastPasses()) return false;
  build.handOver();
  return true;
}

void InstallVolumetrics(ParseContext& ctx) {
  ctx.scene->volumetricsRebuild = [weak = std::weak_ptr(ctx.scene), vfs = ctx.vfs, inputs = ShadowParseInputs(ctx)] {
    const std::shared_ptr<Scene> scene = weak.lock();
    if (!scene) return false;
    const LazyShaderParseScope scope(inputs->layerIndex);
    ParseContext later = MakeLazyParseContext(scene, *vfs, *inputs);
    const bool built = BuildVolumetrics(later);
    FlushPendingMetalTranslations(*scene);
    return built;
  };
}

}  // namespace zadaradud
