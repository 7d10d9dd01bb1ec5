#include "Runtime/Camera/CameraBindings.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Runtime/Camera/RuntimeCamera.h"
#include "Runtime/CameraPath.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/Events/HostInput.h"
#include "Runtime/GeneralSettings.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/LiveValues.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

namespace zadaradud {

CameraBindings::CameraBindings(SceneRuntimeContext& context) : context_(context) {}
CameraBindings::~CameraBindings() = default;

void CameraBindings::RegisterSceneZoom(Value value) {
  context_.general->AliasSceneGeneralDriver("zoom", value.get());
  context_.values->RegisterDynamicValueListener(
      std::move(value), [this](const DynamicValue& v) { ApplySceneZoom(v.getFloat()); }, true);
}

void CameraBindings::ApplySceneZoom(double zoom) {
  Scene* const scene = context_.scene;
  SceneCamera* const global = scene ? scene->FindCamera("global") : nullptr;
  if (!global) return;
  if (!std::isfinite(zoom) || zoom <= 0) zoom = 1;
  context_.runtimeCamera->NoteZoom(zoom);

  const auto zoomed = [zoom](double side) { return std::clamp(side / zoom, 1.0, 2147483647.0); };
  global->projection.width = zoomed(scene->sceneSize[0]);
  global->projection.height = zoomed(scene->sceneSize[1]);
  global->projection.aspect = global->projection.width / global->projection.height;
  global->Update();
  // In a scene with depth that camera stands where its author put it, not before the canvas.
  SceneCamera* const perspective = scene->FindCamera("global_perspective");
  if (perspective && !scene->usesPerspectiveCamera) {
    perspective->projection.aspect = global->projection.aspect;
    FitCanvasPerspective(*perspective, *global);
    perspective->Update();
  }
  scene->UpdateLinkedCamera("global");
}

void CameraBindings::RegisterCameraShake(Value enabled, Value amplitude, Value speed, Value roughness) {
  if (!enabled || !amplitude || !speed || !roughness) return;
  Shake& shake = shake_.emplace(Shake{});
  const auto bind = [this](std::string_view setting, Value value, auto write) {
    context_.general->AliasSceneGeneralDriver(setting, value.get());
    context_.values->RegisterDynamicValueListener(std::move(value), write, true);
  };
  bind("camerashake", std::move(enabled), [&shake](const DynamicValue& v) { shake.enabled = v.getBool(); });
  bind("camerashakeamplitude", std::move(amplitude),
       [&shake](const DynamicValue& v) { shake.amplitude = v.getFloat(); });
  bind("camerashakespeed", std::move(speed), [&shake](const DynamicValue& v) { shake.speed = v.getFloat(); });
  bind("camerashakeroughness", std::move(roughness),
       [&shake](const DynamicValue& v) { shake.roughness = v.getFloat(); });
}

void CameraBindings::ApplyCameraShake() {
  SceneCamera* const camera = shake_ && context_.scene ? context_.scene->mainCamera : nullptr;
  if (!camera) return;
  if (!shake_->enabled) {
    camera->offset = {};
    return;
  }

  const double speed = shake_->speed;
  const double phase = speed * speed * context_.input->hostContext().runTime;
  const bool perspective = camera->projection.perspective;
  Vector3d way{std::cos(phase), std::sin(1.333 * phase), perspective ? std::sin(phase) : 0};
  double amplitude = shake_->amplitude * 0.1;
  if (!perspective) amplitude *= context_.scene->sceneSize[1] * 0.1;

  // Far from 1, the roughness draws the ends of the way apart or together.
  const double roughness = std::pow(static_cast<double>(shake_->roughness), 3);
  const double length = linalg::Norm(way);
  if (roughness > 0.001 && roughness != 1 && length > 0) way *= std::pow(length, roughness) / length;
  camera->offset = way * amplitude;
}

void CameraBindings::RegisterSceneClearColor(Value value) {
  if (!context_.scene || !value) return;
  context_.general->AliasSceneGeneralDriver("clearcolor", value.get());
  context_.values->RegisterDynamicValueListener(
      std::move(value),
      [this](const DynamicValue& v) {
        if (context_.scene) context_.scene->clearColor = v.getVec3();
      },
      true);
}

bool CameraBindings::AnimationRuns() const {
  if (shake_ && shake_->enabled && shake_->amplitude != 0 && shake_->speed != 0) return true;
  const PerspectiveCameraShot* const shot = perspectiveView_ ? perspectiveView_->VisibleShot() : nullptr;
  return shot && shot->playback && !shot->playback->Empty();
}

}  // namespace zadaradud
