#include <algorithm>
#include <cmath>
#include <memory>
#include <nlohmann/json.hpp>
#include <string>
#include <utility>

#include "Fs/VFS.h"
#include "Runtime/Camera/CameraBindings.h"
#include "Runtime/CameraPath.h"
#include "Runtime/Events/CursorEvents.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Runtime/Settings/SettingValues.h"
#include "Scene/Parse/Layers/AddLayer.h"
#include "Scene/Parse/Layers/BuildLayers.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/wpscene/AssetJson.h"
#include "Scene/Parse/wpscene/WPCameraObject.h"
#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Scene/Parse/wpscene/WPSceneGeneral.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using wpscene::WPCameraObject;

// Zoom and origin share one clock, which is as long as the longest of their curves.
CameraShotTimeline TimelineOf(SceneRuntimeContext& runtime, const WPCameraObject& object, const std::string& layer) {
  CameraShotTimeline timeline;
  timeline.baseOrigin = {object.origin[0], object.origin[1], object.origin[2]};
  timeline.zoom = ResolveScalarAnimation(object.zoomSetting, 0);
  const json& animation = wpscene::Member(object.originSetting, "animation");
  if (animation.is_object() && !wpscene::HasAnyOf(object.originSetting, {"user", "script"})) {
    wpscene::ReadPlainFlag(animation, "relative", timeline.relative);
    for (std::size_t axis = 0; axis < 3; ++axis)
      timeline.origin[axis] = ResolveScalarAnimation(object.originSetting, axis);
  }

  const ScalarAnimation* first = nullptr;
  double longest = 0;
  for (const auto* curve : {&timeline.zoom, &timeline.origin[0], &timeline.origin[1], &timeline.origin[2]}) {
    if (!*curve) continue;
    if (!first) first = &**curve;
    longest = std::max(longest, (*curve)->length);
  }
  if (first) {
    ScalarAnimation clock = *first;
    if (clock.length <= 0) clock.length = longest;
    timeline.clock = runtime.clocks->RegisterScalarAnimation(layer, std::move(clock));
  }
  return timeline;
}

void AddFlatShot(Scene& scene, const WPCameraObject& object, const std::string& layer, SceneNode& node) {
  if (SceneRuntimeContext* const runtime = scene.runtime.get()) {
    const json zoom = object.zoomSetting.is_null() ? json(object.zoom) : object.zoomSetting;
    const bool originDriven = wpscene::HasAnyOf(object.originSetting, {"user", "script"});
    runtime->cameras->RegisterCameraShot(&node, ResolveFloatSetting(*runtime, zoom, layer),
                                         TimelineOf(*runtime, object, layer), originDriven);
  } else if (node.VisibleInTree() && std::isfinite(object.zoom) && object.zoom > 0) {
    scene.FrameCanvas(object.zoom, {object.origin[0], object.origin[1]});
  }
}

// The cameras of layers, shadows and reflections are replaced and removed while a shot would still point to them.
bool ComesAndGoes(std::string_view camera) {
  return camera.starts_with("__") || camera.starts_with("layer_composite_camera_");
}

SceneCamera& CameraOf(Scene& scene, const std::string& name, const std::shared_ptr<SceneNode>& node, double fov) {
  SceneCamera& global = *scene.cameras.at("global_perspective");
  if (name.empty() || name == "default" || ComesAndGoes(name)) return global;
  std::shared_ptr<SceneCamera>& camera = scene.cameras[name];
  if (!camera) {
    camera = std::make_shared<SceneCamera>(global);
    camera->AttatchNode(node);
    camera->projection.fov = fov;
  }
  return *camera;
}

std::unique_ptr<CameraPathPlayback> PathsOf(const ParseContext& ctx, const WPCameraObject& object) {
  json document;
  std::vector<CameraPath> paths;
  if (!object.path.empty() && wpscene::ReadAssetJson(*ctx.vfs, object.path, document))
    paths = ParseCameraPaths(document);
  return std::make_unique<CameraPathPlayback>(std::move(paths), object.queuemode);
}

void AddPerspectiveShot(ParseContext& ctx, const WPCameraObject& object, const std::shared_ptr<SceneNode>& node,
                        const wpscene::WPSceneGeneral& general) {
  Scene& scene = *ctx.scene;
  const double fov = object.fov > 0 ? object.fov : general.fov > 0 ? general.fov : 50.0f;
  SceneCamera& camera = CameraOf(scene, object.camera, node, fov);
  camera.fixedPerspective = true;
  if (scene.runtime) {
    scene.runtime->cameras->RegisterPerspectiveCameraShot(node, &camera, fov, PathsOf(ctx, object));
  } else if (node->VisibleInTree()) {
    camera.AttatchNode(node);
    camera.projection.fov = fov;
    camera.Update();
    scene.mainCamera = &camera;
  }
}

}  // namespace

bool LoadCameraEntry(ParseContext& ctx, std::size_t index, const json& object, const EntryPlan& plan,
                     const wpscene::WPSceneGeneral& general) {
  WPCameraObject record;
  if (!record.FromJson(object)) return false;
  const std::shared_ptr<SceneNode> node = AddLayer(ctx, index, object, plan, !ctx.orthographic).node;
  if (ctx.scene->runtime)
    ctx.scene->runtime->cursor->SetNodeCursorTarget(plan.name, false, record.solid, record.disablepropagation);
  if (ctx.orthographic)
    AddFlatShot(*ctx.scene, record, plan.name, *node);
  else
    AddPerspectiveShot(ctx, record, node, general);
  return true;
}

}  // namespace zadaradud
