#include "Runtime/Camera/RuntimeCamera.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Runtime/Camera/CameraBindings.h"
#include "Runtime/Camera/GlobalCameraPath.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/PlaceCameraNode.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneMesh.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

RuntimeCamera::RuntimeCamera(SceneRuntimeContext& context) : context_(context) {}
RuntimeCamera::~RuntimeCamera() = default;

void RuntimeCamera::RegisterStaticCameraTransforms(const StaticCameraTransforms& transforms) {
  staticCameraBase_ = transforms;
}

void RuntimeCamera::StartStaticCamera() {
  if (staticCameraStarted_) return;
  staticCameraStarted_ = true;
  staticCamera_ = staticCameraBase_;
}

void RuntimeCamera::NoteZoom(double zoom) {
  staticCameraBase_.back() = zoom;
  if (staticCameraStarted_) staticCamera_.back() = zoom;
}

bool RuntimeCamera::SetStaticCameraTransforms(const StaticCameraTransforms& transforms, std::uint32_t parts) {
  Scene* const scene = context_.scene;
  if (!scene || (parts & (kEye | kCenter | kUp | kZoom)) == 0) return false;
  StaticCameraTransforms wanted = staticCamera_;
  for (std::size_t i = 0; i < wanted.size(); ++i)
    if (parts & 1u << i / 3) wanted[i] = transforms[i];
  if (!std::ranges::all_of(wanted, [](double value) { return std::isfinite(value); }) || wanted.back() <= 0)
    return false;
  if (wanted == staticCamera_ && (!(parts & kZoom) || wanted.back() == Zoom())) return true;

  staticCamera_ = wanted;
  if (parts & kZoom) {
    staticCameraBase_.back() = wanted.back();
    if (!scene->usesPerspectiveCamera) context_.cameras->ApplySceneZoom(wanted.back());
  }
  if ((parts & (kEye | kCenter | kUp)) == 0 || !staticCameraStarted_) return true;
  SceneCamera* const camera = scene->FindCamera(scene->usesPerspectiveCamera ? "global_perspective" : "global");
  if (!camera || !camera->Node()) return false;
  const auto vector = [&](std::size_t first) { return Vector3d{wanted[first], wanted[first + 1], wanted[first + 2]}; };
  Place(*camera, {vector(0), vector(3), vector(6), wanted.back()});
  return true;
}

// Leaves the zoom alone. In a flat scene, poses are counted from the canvas's centre, and the other cameras follow.
void RuntimeCamera::Place(SceneCamera& camera, const GlobalCameraPose& pose) {
  Scene& scene = *context_.scene;
  if (scene.usesPerspectiveCamera) {
    PlaceCameraNode(*camera.Node(), pose.eye, pose.center, pose.up);
    return camera.Update();
  }
  const Vector3d middle{scene.sceneSize[0] / 2.0, scene.sceneSize[1] / 2.0, 0};
  const auto place = [&](SceneNode& node) { PlaceCameraNode(node, pose.eye + middle, pose.center + middle, pose.up); };
  place(*camera.Node());
  camera.Update();
  if (SceneCamera* const perspective = scene.FindCamera("global_perspective"); perspective && perspective->Node()) {
    place(*perspective->Node());
    FitCanvasPerspective(*perspective, camera);
    perspective->Update();
  }
  scene.UpdateLinkedCamera("global");
}

RuntimeCamera::NodePose::NodePose(std::shared_ptr<SceneNode> posed) : node(std::move(posed)) {
  if (!node) return;
  translate = node->Translate();
  scale = node->Scale();
  rotation = node->Rotation();
}

void RuntimeCamera::NodePose::Restore() const {
  if (!node) return;
  node->SetTranslate(translate);
  node->SetScale(scale);
  node->SetRotation(rotation);
}

void RuntimeCamera::RegisterGlobalCameraPaths(SceneCamera* camera, std::shared_ptr<SceneNode> node,
                                              std::unique_ptr<GlobalCameraPlayback> playback) {
  const bool active = camera && node && playback && !playback->Empty();
  playback_ = active ? std::move(playback) : nullptr;
  pathCamera_ = camera;
  pathNode_ = std::move(node);
  basePose_.reset();
  if (const Scene* const scene = context_.scene; active && scene && !scene->usesPerspectiveCamera) {
    const SceneCamera* const perspective = scene->FindCamera("global_perspective");
    const bool apart = perspective && perspective->Node() != pathNode_;
    basePose_.emplace(
        BasePose{NodePose(pathNode_), NodePose(apart ? perspective->Node() : nullptr), camera->projection.zoom});
  }
  SetCameraFadeAlpha(active ? playback_->FadeAlpha() : 0);
}

void RuntimeCamera::ApplyGlobalCameraPaths(double dt) {
  Scene* const scene = context_.scene;
  if (!playback_ || !scene) return;
  // The paths rest while a camera object shows. Their fade would rest with them, and cover the picture for ever.
  if (context_.cameras->ShotActive()) {
    RestoreGlobalCameraBase();
    return SetCameraFadeAlpha(0);
  }
  const GlobalCameraPose pose = playback_->Sample();
  if (pathCamera_->Node() != pathNode_) pathCamera_->AttatchNode(pathNode_);
  if (!scene->usesPerspectiveCamera) {
    pathCamera_->projection.zoom = pose.zoom;
    context_.cameras->ForgetFraming();
    if (basePose_) basePose_->applied = true;
  }
  Place(*pathCamera_, pose);
  scene->mainCamera = pathCamera_;
  playback_->Advance(dt);
  SetCameraFadeAlpha(playback_->FadeAlpha());
}

void RuntimeCamera::RestoreGlobalCameraBase() {
  if (!basePose_ || !basePose_->applied) return;
  basePose_->main.Restore();
  basePose_->perspective.Restore();
  pathCamera_->projection.zoom = basePose_->zoom;
  basePose_->applied = false;
  context_.cameras->ForgetFraming();
}

void RuntimeCamera::SetCameraFadeEnabled(bool on) {
  if (fadeEnabled_ == on) return;
  fadeEnabled_ = on;
  ApplyCameraFade();
}

void RuntimeCamera::LeaveOutFade(bool leaveOut) {
  if (std::exchange(fadeLeftOut_, leaveOut) != leaveOut) ApplyCameraFade();
}

bool RuntimeCamera::Fading() const {
  const std::shared_ptr<SceneNode> node = fadeNode_.lock();
  return node && node->visible;
}

void RuntimeCamera::SetCameraFadeAlpha(double alpha) {
  if (fadeAlpha_ == alpha) return;
  fadeAlpha_ = alpha;
  if (fadeEnabled_) ApplyCameraFade();
}

void RuntimeCamera::RegisterCameraFadeNode(std::shared_ptr<SceneNode> node) {
  fadeNode_ = node;
  ApplyCameraFade();
}

void RuntimeCamera::ApplyCameraFade() {
  const std::shared_ptr<SceneNode> node = fadeNode_.lock();
  if (!node) return;
  node->visible = fadeEnabled_ && !fadeLeftOut_ && fadeAlpha_ > 0;
  if (const auto material = node->mesh ? node->mesh->FirstMaterial() : nullptr)
    material->constants.insert_or_assign("g_Alpha", static_cast<float>(fadeAlpha_));
}

}  // namespace zadaradud
