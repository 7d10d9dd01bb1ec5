#include "Scene/Parse/SceneView.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "Runtime/Camera/CameraBindings.h"
#include "Runtime/Camera/GlobalCameraPath.h"
#include "Runtime/Camera/RuntimeCamera.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/BindMember.h"
#include "Scene/DrawnPlace.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/WPSceneParser.h"
#include "Scene/Parse/wpscene/AssetJson.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Parse/wpscene/WPScene.h"
#include "Scene/PlaceCameraNode.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"
#include "Scene/TargetNames.h"

namespace zadaradud {
namespace {

using wpscene::WPSceneGeneral;

double UsableZoom(double zoom) { return std::isfinite(zoom) && zoom > 0 ? zoom : 1; }

struct PixelSize {
  std::int32_t width, height;
  PixelSize Part(std::int32_t divisor) const { return {std::max(width / divisor, 1), std::max(height / divisor, 1)}; }
};

PixelSize OutputSize(const ParseContext& ctx, double zoom) {
  const auto side = [zoom](std::int32_t canvas) {
    return static_cast<std::int32_t>(
        std::clamp(canvas / zoom, 1.0, static_cast<double>(std::numeric_limits<std::int32_t>::max())));
  };
  return {side(ctx.canvasWidth), side(ctx.canvasHeight)};
}

// Models are drawn into the output with several samples per pixel, as many as the device has.
void AddRenderTargets(ParseContext& ctx, const SceneParseRequest& request, const PixelSize& output) {
  Scene& scene = *ctx.scene;
  const TextureFormat format = scene.hdr ? TextureFormat::Rgba16f : TextureFormat::Rgba8;
  const auto add = [&scene](std::string_view name, const PixelSize& size, TextureFormat texels) -> SceneRenderTarget& {
    SceneRenderTarget& target = scene.renderTargets[std::string(name)];
    target.width = size.width;
    target.height = size.height;
    target.format = texels;
    return target;
  };

  SceneRenderTarget& picture = add(kOutputTarget, output, format);
  picture.screenBound = true;
  picture.screenRoot = true;
  picture.sampleCount = OutputSamples(ctx, request.sampleCountChooser);

  SceneRenderTarget& mipmapped = add(kMipMappedFrameTarget, output, format);
  mipmapped.screenBound = true;
  mipmapped.relativeTo = kOutputTarget;
  mipmapped.mipmapped = true;
  mipmapped.mipLevels = 1 + static_cast<std::uint32_t>(std::log2(std::max(output.width, output.height)));

  constexpr PixelSize kSizedLater{2, 2};
  if (ctx.shadowCasting) add(kShadowAtlas, kSizedLater, TextureFormat::Depth32f);
  add("_rt_lightCookie", kSizedLater, TextureFormat::Rgba8);
  scene.renderTargetAliases[kLightCookieAlias] = "_rt_lightCookie";

  for (const auto& [name, divisor] : {std::pair("_rt_4FrameBuffer", 4), {"_rt_8FrameBuffer", 8}, {"_rt_Bloom", 8}}) {
    SceneRenderTarget& target = add(name, output.Part(divisor), format);
    target.screenBound = true;
    target.relativeTo = kOutputTarget;
    target.scale = 1.0 / divisor;
  }
}

// A camera on a node of its own below the scene's root.
std::shared_ptr<SceneCamera> AddCamera(Scene& scene, const std::string& name, const SceneCamera::Projection& projection,
                                       const Vector3f& position) {
  auto camera = std::make_shared<SceneCamera>();
  camera->projection = projection;
  auto node = std::make_shared<SceneNode>();
  node->SetTranslate(position);
  scene.sceneGraph->AppendChild(node);
  camera->AttatchNode(std::move(node));
  camera->Update();
  scene.cameras[name] = camera;
  return camera;
}

Vector3d ToVector(const std::array<float, 3>& v) { return {v[0], v[1], v[2]}; }

// Sees the canvas in perspective, for layers of a flat scene that want it.
std::shared_ptr<SceneCamera> AddCanvasPerspective(Scene& scene, const WPSceneGeneral& general,
                                                  const SceneCamera& global, const Vector3f& center) {
  const float fov = general.perspectiveoverridefov;
  const auto camera = AddCamera(scene, "global_perspective",
                                {.perspective = true,
                                 .aspect = global.projection.aspect,
                                 .fov = std::clamp(fov > 0 ? fov : 95.0f, 0.1f, 179.9f),
                                 .nearZ = 5,
                                 .farZ = 15000},
                                center);
  FitCanvasPerspective(*camera, global);
  camera->Update();
  return camera;
}

std::shared_ptr<SceneCamera> AddScenePerspective(Scene& scene, const wpscene::WPScene& document, double aspect) {
  const WPSceneGeneral& general = document.general;
  const Vector3d eye = ToVector(document.camera.eye), center = ToVector(document.camera.center);
  const auto camera = AddCamera(scene, "global_perspective",
                                {.perspective = true,
                                 .aspect = aspect,
                                 .fov = general.fov > 0 ? general.fov : 50.0f,
                                 .nearZ = general.nearz,
                                 .farZ = general.farz + std::max(std::abs(general.farz) * 0.001, 1.0)},
                                {});
  camera->eyeDepth = true;
  PlaceCameraNode(*camera->Node(), eye, center, ToVector(document.camera.up));
  camera->Update();

  const auto layers = std::make_shared<SceneCamera>(*camera);
  layers->AttatchNode(camera->Node());
  layers->projection.viewDistance = 2000;
  layers->projection.viewDistanceBias = linalg::Norm(center - eye);
  layers->Update();
  scene.cameras["global_perspective_layer"] = layers;
  return camera;
}

void AddCameras(ParseContext& ctx, const wpscene::WPScene& document, const PixelSize& output) {
  Scene& scene = *ctx.scene;
  const double width = scene.sceneSize[0], height = scene.sceneSize[1];
  const Vector3f center{static_cast<float>(width) * 0.5f, static_cast<float>(height) * 0.5f, 0};

  ctx.effectCameraNode = AddCamera(scene, "effect", {.width = 2, .height = 2, .nearZ = -1, .farZ = 1}, {})->Node();
  const auto global = AddCamera(scene, "global",
                                {.aspect = static_cast<double>(output.width) / output.height,
                                 .width = static_cast<double>(output.width),
                                 .height = static_cast<double>(output.height),
                                 .nearZ = -5000,
                                 .farZ = 5000},
                                center);
  ctx.globalCameraNode = global->Node();
  AddCamera(scene, std::string(kScreenCamera),
            {.aspect = width / height, .width = width, .height = height, .nearZ = -5000, .farZ = 5000}, center);

  const auto perspective = ctx.orthographic ? AddCanvasPerspective(scene, document.general, *global, center)
                                            : AddScenePerspective(scene, document, ctx.canvasWidth / height);
  ctx.perspectiveCameraNode = perspective->Node();
  scene.mainCamera = ctx.orthographic ? global.get() : perspective.get();
}

StaticCameraTransforms AuthoredCamera(const wpscene::WPScene& document, bool orthographic, double zoom) {
  if (orthographic) return {0, 0, 0, 0, 0, -1, 0, 1, 0, zoom};
  const auto& [center, eye, up, paths] = document.camera;
  return {eye[0], eye[1], eye[2], center[0], center[1], center[2], up[0], up[1], up[2], zoom};
}

// The last document that can be read counts.
void BindCameraPaths(const ParseContext& ctx, const std::vector<std::string>& documents) {
  std::vector<GlobalCameraPath> paths;
  for (const std::string& name : documents) {
    nlohmann::json document;
    if (!name.empty() && wpscene::ReadAssetJson(*ctx.vfs, name, document)) paths = ParseGlobalCameraPaths(document);
  }
  if (paths.empty()) return;
  SceneCamera* const camera = ctx.scene->mainCamera;
  ctx.scene->runtime->runtimeCamera->RegisterGlobalCameraPaths(
      camera, camera->Node(), std::make_unique<GlobalCameraPlayback>(std::move(paths)));
}

}  // namespace

std::uint32_t OutputSamples(const ParseContext& ctx, const std::function<std::uint32_t(std::uint32_t)>& chooser) {
  const std::uint32_t wanted = ctx.scene->requestedMsaa;
  if (!ctx.multisampledModels || wanted <= 1) return 1;
  const std::uint32_t had = chooser ? chooser(wanted) : wanted;
  return had <= wanted && (had == 2 || had == 4 || had == 8) ? had : 1;
}

void SetUpView(ParseContext& ctx, const SceneParseRequest& request, const wpscene::WPScene& document) {
  SceneRuntimeContext* const runtime = ctx.scene->runtime.get();
  const wpscene::WPSceneGeneral& general = document.general;
  std::unique_ptr<DynamicValue> liveZoom;
  if (runtime) liveZoom = ResolveMember<float>(*runtime, general.zoomSetting, {}, Keyframes::Played);
  const double zoom =
      UsableZoom(wpscene::SettingIsDriven(general.zoomSetting) && liveZoom ? liveZoom->getFloat() : general.zoom);
  const PixelSize output = OutputSize(ctx, zoom);
  AddRenderTargets(ctx, request, output);
  AddCameras(ctx, document, output);
  if (!runtime) return;
  runtime->runtimeCamera->RegisterStaticCameraTransforms(AuthoredCamera(document, ctx.orthographic, zoom));
  BindCameraPaths(ctx, document.camera.paths);
  if (liveZoom) runtime->cameras->RegisterSceneZoom(std::move(liveZoom));
}

}  // namespace zadaradud
