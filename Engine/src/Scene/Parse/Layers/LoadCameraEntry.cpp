#include <cmath>
#include <memory>
#include <nlohmann/json.hpp>
#include <string>
#include <utility>

#include "Fs/VFS.h"
#include "Runtime/Camera/CameraBindings.h"
#include "Runtime/CameraPath.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/Events/CursorEvents.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/BindMember.h"
#include "Runtime/Settings/SettingReaders.h"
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

std::unique_ptr<DynamicValue> LiveNumber(SceneRuntimeContext& runtime, const json& setting, float otherwise,
                                         const std::string& layer) {
  std::unique_ptr<DynamicValue> live = ResolveMember<float>(runtime, setting, {layer}, Keyframes::Played);
  return live ? std::move(live)
              : std::make_unique<DynamicValue>(setting.is_null() ? otherwise : NumberOf(DatumOf(setting)));
}

void AddFlatShot(Scene& scene, const WPCameraObject& object, const std::string& layer, SceneNode& node) {
  if (SceneRuntimeContext* const runtime = scene.runtime.get()) {
    runtime->cameras->RegisterCameraShot(&node, LiveNumber(*runtime, object.zoomSetting, object.zoom, layer),
                                         wpscene::HasAnyOf(object.originSetting, {"user", "script"}));
  } else if (node.VisibleInTree() && std::isfinite(object.zoom) && object.zoom > 0) {
    scene.FrameCanvas(object.zoom, {object.origin[0], object.origin[1]});
  }
}

std::unique_ptr<CameraPathPlayback> PathsOf(const ParseContext& ctx, const WPCameraObject& object) {
  json document;
  std::vector<CameraPath> paths;
  if (!object.path.empty() && wpscene::ReadAssetJson(*ctx.vfs, object.path, document))
    paths = ParseCameraPaths(document);
  return std::make_unique<CameraPathPlayback>(std::move(paths), object.queuemode);
}

// Whatever its author calls it: there is one view of the scene, and all cameras take it over in turn.
void AddPerspectiveShot(ParseContext& ctx, const WPCameraObject& object, const std::string& layer,
                        const std::shared_ptr<SceneNode>& node, const wpscene::WPSceneGeneral& general) {
  Scene& scene = *ctx.scene;
  SceneCamera& camera = *scene.cameras.at("global_perspective");
  camera.fixedPerspective = true;
  if (scene.runtime) {
    scene.runtime->cameras->RegisterPerspectiveCameraShot(
        node, LiveNumber(*scene.runtime, object.fovSetting, object.fov, layer), PathsOf(ctx, object));
  } else if (node->VisibleInTree()) {
    camera.AttatchNode(node);
    camera.projection.fov = object.fov > 0 ? object.fov : general.fov > 0 ? general.fov : 50.0f;
    camera.Update();
  }
}

}  // namespace

bool LoadCameraEntry(ParseContext& ctx, std::size_t index, const json& object, const EntryPlan& plan,
                     const wpscene::WPSceneGeneral& general) {
  WPCameraObject record;
  if (!record.FromJson(object)) return false;
  const std::shared_ptr<SceneNode> node = AddLayer(ctx, index, object, plan).node;
  if (ctx.scene->runtime)
    ctx.scene->runtime->cursor->SetNodeCursorTarget(plan.name, false, record.solid, record.disablepropagation);
  if (ctx.orthographic)
    AddFlatShot(*ctx.scene, record, plan.name, *node);
  else
    AddPerspectiveShot(ctx, record, plan.name, node, general);
  return true;
}

}  // namespace zadaradud
