#include "Runtime/GeneralSettings.h"

#include <cmath>
#include <utility>

#include "Runtime/Camera/RuntimeCamera.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/GeneralFields.h"
#include "Runtime/Settings/LiveValues.h"
#include "Runtime/Settings/SettingValues.h"
#include "Scene/Parse/wpscene/WPSceneGeneral.h"
#include "Scene/Puppet/SceneForceState.h"
#include "Scene/Puppet/WPPuppetLayer.h"

namespace zadaradud {

using wpscene::WPSceneGeneral;

GeneralSettings::GeneralSettings(SceneRuntimeContext& context) : context_(context) {}
GeneralSettings::~GeneralSettings() = default;

void GeneralSettings::RegisterSceneGeneral(const WPSceneGeneral& general) {
  if (!current_) current_ = std::make_unique<WPSceneGeneral>();
  for (const GeneralField& field : GeneralFields()) field.Store(*current_, field.Read(general).values());
  constexpr float kUsualOverrideFov = 95;
  if (current_->perspectiveoverridefov <= 0) current_->perspectiveoverridefov = kUsualOverrideFov;
  context_.runtimeCamera->NoteZoom(std::isfinite(general.zoom) && general.zoom > 0 ? general.zoom : 1);
  context_.runtimeCamera->SetCameraFadeEnabled(general.camerafade);
}

void GeneralSettings::RegisterSceneForceSettings(const WPSceneGeneral& general) {
  FollowSettings(general.forceSettings);
}

void GeneralSettings::RegisterSceneViewSettings(const WPSceneGeneral& general) { FollowSettings(general.viewSettings); }

void GeneralSettings::FollowSettings(const nlohmann::json& settings) {
  if (!current_ || !settings.is_object()) return;
  for (const auto& [name, setting] : settings.items()) {
    const GeneralField& field = *FindGeneralField(name);
    std::unique_ptr<DynamicValue> value = field.Is<GeneralField::Bool>()   ? ResolveBoolSetting(context_, setting, {})
                                          : field.Is<GeneralField::Vec3>() ? ResolveVec3Setting(context_, setting, {})
                                                                           : ResolveFloatSetting(context_, setting, {});
    AliasSceneGeneralDriver(name, value.get());
    const auto follow = [this, &field](const DynamicValue&) {
      const ShaderValue now = ValueOf(field);
      if (now == field.Read(*current_)) return;
      field.Store(*current_, now.values());
      Apply(field.name, now);
    };
    context_.values->RegisterDynamicValueListener(std::move(value), follow, true);
  }
}

void GeneralSettings::SeedSceneGeneralValue(std::string_view name, std::span<const float> values) {
  if (const GeneralField* const field = FindGeneralField(name); field && current_) field->Store(*current_, values);
  if (name.starts_with("wind") || name.starts_with("gravity")) RefreshSceneForces();
}

void GeneralSettings::CopySceneGeneralSettings(WPSceneGeneral& general) const {
  if (!current_) return;
  for (const GeneralField& field : GeneralFields()) field.Store(general, ValueOf(field).values());
}

void GeneralSettings::AliasSceneGeneralDriver(std::string_view name, DynamicValue* value) {
  if (const GeneralField* const field = FindGeneralField(name); field && current_ && value) drivers_[field] = value;
}

void GeneralSettings::SetSceneGeneralBloomWriter(BloomWriter writer) {
  if (current_) bloomWriter_ = std::move(writer);
}

void GeneralSettings::SetSceneGeneralFactory(PostProcessFactory factory) {
  if (current_) factory_ = std::move(factory);
}

DynamicValue* GeneralSettings::DriverOf(const GeneralField& field) const {
  const auto driver = drivers_.find(&field);
  return driver == drivers_.end() ? nullptr : driver->second;
}

ShaderValue GeneralSettings::ValueOf(const GeneralField& field) const {
  if (field.name == "camerafade") return context_.runtimeCamera->CameraFadeEnabled() ? 1.0f : 0.0f;
  if (field.name == "zoom") return static_cast<float>(context_.runtimeCamera->Zoom());
  const DynamicValue* const driver = DriverOf(field);
  if (!driver) return field.Read(*current_);
  if (field.Is<GeneralField::Vec3>()) return driver->getVec3();
  if (field.Is<GeneralField::Bool>()) return driver->getBool() ? 1.0f : 0.0f;
  return driver->getFloat();
}

float GeneralSettings::Number(std::string_view name) const { return ValueOf(*FindGeneralField(name))[0]; }

std::optional<ShaderValue> GeneralSettings::SceneGeneralValue(std::string_view name) const {
  const GeneralField* const field = FindGeneralField(name);
  return field && current_ ? std::optional(ValueOf(*field)) : std::nullopt;
}

void GeneralSettings::CommitSceneGeneralChanges() {
  if (pendingRebuild_ == 0 || !factory_) return;
  if (factory_(std::exchange(pendingRebuild_, 0))) context_.changes->MarkSceneGraphMutated("scene-general");
}

bool GeneralSettings::RefreshSceneGeneralPostProcesses() { return factory_ && factory_(0); }

void GeneralSettings::RefreshSceneForces() {
  if (!sceneForces_ || !current_) return;
  const auto vector = [](const std::array<float, 3>& v) { return Vector3f{v[0], v[1], v[2]}; };
  sceneForces_->windEnabled = current_->windenabled;
  sceneForces_->windDirection = vector(current_->winddirection);
  sceneForces_->windStrength = current_->windstrength;
  sceneForces_->gravityDirection = vector(current_->gravitydirection);
  sceneForces_->gravityStrength = current_->gravitystrength;
}

void GeneralSettings::BindPuppetSceneForces(WPPuppetLayer& puppet) {
  if (!puppet.usesSceneForces()) return;
  if (!sceneForces_) {
    sceneForces_ = std::make_shared<SceneForceState>();
    RefreshSceneForces();
  }
  puppet.setSceneForces(sceneForces_);
}

}  // namespace zadaradud
