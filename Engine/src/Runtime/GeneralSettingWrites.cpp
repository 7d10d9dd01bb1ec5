// What happens in the scene when a script writes a general setting.
#include <algorithm>
#include <string>
#include <utility>

#include "Runtime/Bindings/SceneUniforms.h"
#include "Runtime/Camera/CameraBindings.h"
#include "Runtime/Camera/RuntimeCamera.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/GeneralSettings.h"
#include "Runtime/Layers/LayerOrder.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/GeneralFields.h"
#include "Scene/IShaderValueUpdater.h"
#include "Scene/Parse/wpscene/WPSceneGeneral.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"

namespace zadaradud {

bool GeneralSettings::SetSceneGeneralValue(std::string_view name, std::span<const float> values) {
  const GeneralField* const field = FindGeneralField(name);
  if (!context_.scene || !current_ || !field || !field->Accepts(values)) return false;
  ShaderValue value(values);
  if (field->Is<GeneralField::Int>()) value = static_cast<float>(WholeNumberOf(value[0]));

  if (name == "zoom") {
    if (value[0] <= 0) return false;
    Store(*field, value);
    return ApplyZoom(value[0]);
  }
  if (value == ValueOf(*field)) return true;
  Store(*field, value);
  return Apply(name, value);
}

void GeneralSettings::Store(const GeneralField& field, const ShaderValue& value) {
  field.Store(*current_, value.values());
  DynamicValue* const driver = DriverOf(field);
  if (!driver) return;
  if (field.Is<GeneralField::Vec3>())
    driver->update(Vector3f{value[0], value[1], value[2]});
  else if (field.Is<GeneralField::Bool>())
    driver->update(value[0] != 0);
  else
    driver->update(value[0]);
}

bool GeneralSettings::ApplyZoom(float zoom) {
  StaticCameraTransforms camera = context_.runtimeCamera->staticCameraTransforms();
  camera.back() = zoom;
  return context_.runtimeCamera->SetStaticCameraTransforms(camera, RuntimeCamera::kZoom);
}

bool GeneralSettings::Apply(std::string_view name, const ShaderValue& value) {
  Scene& scene = *context_.scene;
  if (name == "skylightcolor") {
    context_.uniforms->WriteSceneGeneralUniform("g_LightSkylightColor", value);
  } else if (name == "ambientcolor") {
    context_.uniforms->WriteSceneGeneralUniform("g_LightAmbientColor", value);
  } else if (name == "clearenabled") {
    scene.clearEnabled = value[0] != 0;
    context_.changes->MarkSceneGraphMutated("scene-clear-mode");
  } else if (name == "clearcolor") {
    scene.clearColor = {value[0], value[1], value[2]};
  } else if (name == "bloom" || name == "bloomhdriterations") {
    pendingRebuild_ |= kBloomChanged;
  } else if (name.starts_with("bloom")) {
    if (bloomWriter_) bloomWriter_(name, value);
  } else if (name.starts_with("fog")) {
    ApplyFog(name, value);
  } else if (name.starts_with("wind") || name.starts_with("gravity")) {
    RefreshSceneForces();
  } else if (name == "customsortorder" || name == "transparentsorting") {
    ApplySorting();
  } else if (name.starts_with("cameraparallax")) {
    return ApplyParallax(name, value[0]);
  } else if (name.starts_with("camerashake")) {
    context_.cameras->SetCameraShake({Number("camerashake") != 0, Number("camerashakeamplitude"),
                                      Number("camerashakespeed"), Number("camerashakeroughness")});
  } else if (name == "fov" || name == "nearz" || name == "farz" || name == "perspectiveoverridefov") {
    ApplyPerspective();
  } else if (name == "camerafade") {
    ApplyCameraFade(value[0] != 0);
  }
  return true;
}

void GeneralSettings::ApplyFog(std::string_view name, const ShaderValue& value) {
  const bool height = name.starts_with("fogheight");
  const std::string family = height ? "fogheight" : "fogdistance";
  if (name == family) return;  // whether there is fog was compiled into the shaders
  if (name.ends_with("color"))
    return context_.uniforms->WriteSceneGeneralUniform(height ? "g_FogHeightColor" : "g_FogDistanceColor", value);
  const auto part = [&](const char* suffix) { return Number(family + suffix); };
  context_.uniforms->WriteSceneGeneralUniform(
      height ? "g_FogHeightParams" : "g_FogDistanceParams",
      FogParams(part("start"), part("end"), part("startdensity"), part("enddensity")));
}

void GeneralSettings::ApplySorting() {
  Scene& scene = *context_.scene;
  const bool custom = current_->customsortorder && !current_->transparentsorting;
  const bool byDepth = current_->transparentsorting && scene.usesPerspectiveCamera;
  bool changed = std::exchange(context_.order->customSortActive, custom) != custom;
  changed |= std::exchange(scene.transparentSorting, byDepth) != byDepth;
  if (changed) context_.changes->MarkSceneGraphMutated("scene-sort-mode");
}

bool GeneralSettings::ApplyParallax(std::string_view name, float value) {
  IShaderValueUpdater* const updater = context_.scene->shaderValueUpdater.get();
  if (!updater) return false;
  const auto moves = [updater] {
    return std::pair(updater->cameraParallax,
                     updater->cameraParallaxAmount != 0 && updater->cameraParallaxMouseInfluence != 0);
  };
  const auto before = moves();
  if (name == "cameraparallax") updater->cameraParallax = value != 0;
  if (name == "cameraparallaxamount") updater->cameraParallaxAmount = value;
  if (name == "cameraparallaxdelay") updater->cameraParallaxDelay = value;
  if (name == "cameraparallaxmouseinfluence") updater->cameraParallaxMouseInfluence = value;
  // The renderer decides with the graph which draws follow the pointer.
  if (moves() != before) context_.changes->MarkSceneGraphMutated("parallax-depth");
  return true;
}

void GeneralSettings::ApplyPerspective() {
  const Scene& scene = *context_.scene;
  SceneCamera* const camera = scene.FindCamera("global_perspective");
  if (!camera) return;
  const float fov = scene.usesPerspectiveCamera ? current_->fov : current_->perspectiveoverridefov;
  context_.cameras->SetFieldOfView(*camera, std::clamp(fov, 0.1f, 179.9f));
  if (scene.usesPerspectiveCamera) {
    camera->projection.nearZ = current_->nearz;
    camera->projection.farZ = current_->farz;
  } else if (const SceneCamera* const canvas = scene.FindCamera("global")) {
    FitCanvasPerspective(*camera, *canvas);
  }
  camera->Update();
}

void GeneralSettings::ApplyCameraFade(bool on) {
  RuntimeCamera& camera = *context_.runtimeCamera;
  if (on && camera.GlobalCameraPathsActive() && !camera.HasCameraFadeNode()) pendingRebuild_ |= kCameraFadeWanted;
  camera.SetCameraFadeEnabled(on);
}

}  // namespace zadaradud
