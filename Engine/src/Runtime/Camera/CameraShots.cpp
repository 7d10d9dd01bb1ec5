// The camera objects that take over the view while they show.
#include <algorithm>
#include <utility>

#include "Runtime/Camera/CameraBindings.h"
#include "Runtime/Camera/RuntimeCamera.h"
#include "Runtime/CameraPath.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/Layers/IsInside.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/LiveValues.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

void CameraBindings::RegisterCameraShot(SceneNode* node, Value zoom, bool originDriven) {
  if (!node || !zoom) return;
  cameraShots_.push_back({node, context_.values->Own(std::move(zoom)), originDriven});
  FrameShots();
}

void CameraBindings::ApplyCameraShots() {
  for (CameraShotBinding& shot : cameraShots_) shot.skipOffsetOnce = false;
  FrameShots();
}

void CameraBindings::FrameShots() {
  cameraShotActive_ = false;
  if (!context_.scene || cameraShots_.empty()) return;

  Framing framing;
  for (const CameraShotBinding& shot : cameraShots_) {
    if (!shot.node || !shot.node->VisibleInTree()) continue;
    cameraShotActive_ = true;
    const Vector3f& place = shot.node->Translate();
    framing.zoom = shot.zoomValue->getFloat();
    framing.offset = shot.skipOffsetOnce ? Vector2f{} : Vector2f{place.x(), place.y()};
  }

  if (context_.runtimeCamera->GlobalCameraPathsActive()) {
    if (!cameraShotActive_) return;
    context_.runtimeCamera->RestoreGlobalCameraBase();
  }
  if (framing_ == framing) return;
  framing_ = framing;
  context_.scene->FrameCanvas(framing.zoom, framing.offset);
}

const CameraBindings::PerspectiveCameraShot* CameraBindings::PerspectiveCameraGroup::VisibleShot() const {
  const auto shot = std::find_if(shots.rbegin(), shots.rend(), [](const PerspectiveCameraShot& candidate) {
    return candidate.node->VisibleInTree();
  });
  return shot == shots.rend() ? nullptr : &*shot;
}

void CameraBindings::RegisterPerspectiveCameraShot(std::shared_ptr<SceneNode> node, SceneCamera* camera, double fov,
                                                   std::unique_ptr<CameraPathPlayback> playback) {
  if (!camera || !node || !context_.scene) return;
  if (perspectiveCameraGroups_.empty()) baseMainCamera_ = context_.scene->mainCamera;
  auto group = std::ranges::find(perspectiveCameraGroups_, camera, &PerspectiveCameraGroup::camera);
  if (group == perspectiveCameraGroups_.end()) {
    perspectiveCameraGroups_.push_back({camera, camera->Node(), camera->projection.fov, {}});
    group = std::prev(perspectiveCameraGroups_.end());
  }
  group->shots.push_back({std::move(node), fov, std::move(playback), ++perspectiveShotCounter_});
  ApplyPerspectiveCameraShots(0);
}

void CameraBindings::SetFieldOfView(SceneCamera& camera, double fov) {
  const auto group = std::ranges::find(perspectiveCameraGroups_, &camera, &PerspectiveCameraGroup::camera);
  if (group != perspectiveCameraGroups_.end()) group->baseFov = fov;
  if (group == perspectiveCameraGroups_.end() || !group->VisibleShot()) camera.projection.fov = fov;
}

void CameraBindings::ApplyPerspectiveCameraShots(double dt) {
  perspectiveShotActive_ = false;
  if (!context_.scene || perspectiveCameraGroups_.empty()) return;

  std::uint64_t latest = 0;
  SceneCamera* active = baseMainCamera_;
  for (PerspectiveCameraGroup& group : perspectiveCameraGroups_) {
    const PerspectiveCameraShot* const shot = group.VisibleShot();
    const std::shared_ptr<SceneNode>& node = shot ? shot->node : group.baseNode;
    if (node && node != group.camera->Node()) group.camera->AttatchNode(node);
    group.camera->projection.fov = shot ? shot->fov : group.baseFov;
    if (!shot) continue;

    perspectiveShotActive_ = true;
    if (shot->playback) {
      shot->playback->Advance(dt);
      shot->playback->Apply(*shot->node, *group.camera);
    }
    if (shot->sequence > latest) {
      latest = shot->sequence;
      active = group.camera;
    }
  }
  context_.scene->mainCamera = active;
}

void CameraBindings::ApplyLayerView() {
  const Scene* const scene = context_.scene;
  const SceneCamera* const view = scene ? scene->mainCamera : nullptr;
  if (!view) return;
  const bool depth = scene->usesPerspectiveCamera;
  SceneCamera* const layers = scene->FindCamera(depth ? "global_perspective_layer" : "global_perspective");
  if (!layers) return;
  layers->offset = view->offset;
  if (!depth) return;
  layers->projection.fov = view->projection.fov;
  if (view->Node() && view->Node() != layers->Node()) layers->AttatchNode(view->Node());
}

bool CameraBindings::IsCameraLayer(std::string_view name) const {
  const auto isNamed = [name](const auto& shot) { return shot.node && shot.node->name == name; };
  return std::ranges::any_of(cameraShots_, isNamed) ||
         std::ranges::any_of(perspectiveCameraGroups_,
                             [&](const auto& group) { return std::ranges::any_of(group.shots, isNamed); });
}

void CameraBindings::ForgetShots(const SceneNode& layer) {
  // The entries and groups stay: with them the view goes back to what it was without a shot.
  for (CameraShotBinding& shot : cameraShots_)
    if (IsInside(shot.node, &layer)) shot.node = nullptr;
  for (PerspectiveCameraGroup& group : perspectiveCameraGroups_)
    std::erase_if(group.shots, [&](const PerspectiveCameraShot& shot) { return IsInside(shot.node.get(), &layer); });
}

}  // namespace zadaradud
