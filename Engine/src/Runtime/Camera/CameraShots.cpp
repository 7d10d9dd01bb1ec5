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

const CameraBindings::PerspectiveCameraShot* CameraBindings::PerspectiveView::VisibleShot() const {
  const auto shot = std::find_if(shots.rbegin(), shots.rend(), [](const PerspectiveCameraShot& candidate) {
    return candidate.node->VisibleInTree();
  });
  return shot == shots.rend() ? nullptr : &*shot;
}

void CameraBindings::RegisterPerspectiveCameraShot(std::shared_ptr<SceneNode> node, Value fov,
                                                   std::unique_ptr<CameraPathPlayback> playback) {
  SceneCamera* const camera = context_.scene ? context_.scene->mainCamera : nullptr;
  if (!camera || !node || !fov) return;
  if (!perspectiveView_) perspectiveView_ = PerspectiveView{camera, camera->Node(), camera->projection.fov, {}};
  perspectiveView_->shots.push_back({std::move(node), context_.values->Own(std::move(fov)), std::move(playback)});
  ApplyPerspectiveCameraShots(0);
}

void CameraBindings::SetFieldOfView(SceneCamera& camera, double fov) {
  const bool shared = perspectiveView_ && perspectiveView_->camera == &camera;
  if (shared) perspectiveView_->baseFov = fov;
  if (!shared || !perspectiveView_->VisibleShot()) camera.projection.fov = fov;
}

void CameraBindings::ApplyPerspectiveCameraShots(double dt) {
  if (!perspectiveView_) return;
  SceneCamera& camera = *perspectiveView_->camera;
  const PerspectiveCameraShot* const shot = perspectiveView_->VisibleShot();
  perspectiveShotActive_ = shot != nullptr;
  const std::shared_ptr<SceneNode>& node = shot ? shot->node : perspectiveView_->baseNode;
  if (node && node != camera.Node()) camera.AttatchNode(node);
  const double fov = shot ? shot->fov->getFloat() : 0;
  camera.projection.fov = fov > 0 ? fov : perspectiveView_->baseFov;
  if (!shot || !shot->playback) return;
  shot->playback->Advance(dt);
  shot->playback->Apply(*shot->node, camera);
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
  layers->projection.nearZ = view->projection.nearZ;
  layers->projection.farZ = view->projection.farZ;
  if (view->Node() && view->Node() != layers->Node()) layers->AttatchNode(view->Node());
}

bool CameraBindings::IsCameraLayer(std::string_view name) const {
  const auto isNamed = [name](const auto& shot) { return shot.node && shot.node->name == name; };
  return std::ranges::any_of(cameraShots_, isNamed) ||
         (perspectiveView_ && std::ranges::any_of(perspectiveView_->shots, isNamed));
}

void CameraBindings::ForgetShots(const SceneNode& layer) {
  // The entries and the view stay: with them it goes back to what it was without a shot.
  for (CameraShotBinding& shot : cameraShots_)
    if (IsInside(shot.node, &layer)) shot.node = nullptr;
  if (perspectiveView_)
    std::erase_if(perspectiveView_->shots,
                  [&](const PerspectiveCameraShot& shot) { return IsInside(shot.node.get(), &layer); });
}

}  // namespace zadaradud
