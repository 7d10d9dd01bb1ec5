// The scene's general settings while it runs: bloom, fog, colours, camera, wind and gravity. Scripts read and write
// them by name; a value is one float or three. A setting that follows a live value has that as its driver.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>

#include "Shader/ShaderValue.h"

namespace zadaradud {

class DynamicValue;
class SceneRuntimeContext;
class WPPuppetLayer;
struct GeneralField;
struct SceneForceState;
namespace wpscene {
struct WPSceneGeneral;
}

class GeneralSettings {
 public:
  enum Change : std::uint32_t { kBloomChanged = 1, kCameraFadeWanted = 4 };
  // Brings the scene's post-processing in line with the settings; true when it changed. The bits say what scripts did.
  using PostProcessFactory = std::function<bool(std::uint32_t changes)>;
  using BloomWriter = std::function<void(std::string_view setting, const ShaderValue& value)>;

  explicit GeneralSettings(SceneRuntimeContext& context);
  ~GeneralSettings();

  // While the scene is built, in this order. Before the first there are no settings, and nothing is kept.
  void RegisterSceneGeneral(const wpscene::WPSceneGeneral& general);
  void RegisterSceneForceSettings(const wpscene::WPSceneGeneral& general);
  void RegisterSceneViewSettings(const wpscene::WPSceneGeneral& general);
  void SeedSceneGeneralValue(std::string_view name, std::span<const float> values);  // stores it, without any effect
  void CopySceneGeneralSettings(wpscene::WPSceneGeneral& general) const;
  void AliasSceneGeneralDriver(std::string_view name, DynamicValue* value);  // scripts read the value instead
  void SetSceneGeneralBloomWriter(BloomWriter writer);
  void SetSceneGeneralFactory(PostProcessFactory factory);

  std::optional<ShaderValue> SceneGeneralValue(std::string_view name) const;
  // Takes effect at once; passes of post-processing come and go when the frame's scripts have run.
  bool SetSceneGeneralValue(std::string_view name, std::span<const float> values);
  void CommitSceneGeneralChanges();
  bool RefreshSceneGeneralPostProcesses();  // for new target sizes; when true, the render graph is out of date

  void RefreshSceneForces();
  void BindPuppetSceneForces(WPPuppetLayer& puppet);
  SceneForceState* sceneForces() const { return sceneForces_.get(); }  // null until a puppet feels them

 private:
  void FollowSettings(const nlohmann::json& settings);      // by name
  DynamicValue* DriverOf(const GeneralField& field) const;  // null for none
  ShaderValue ValueOf(const GeneralField& field) const;
  float Number(std::string_view name) const;

  // GeneralSettingWrites.cpp
  void Store(const GeneralField& field, const ShaderValue& value);
  bool ApplyZoom(float zoom);
  bool Apply(std::string_view name, const ShaderValue& value);
  void ApplyFog(std::string_view name, const ShaderValue& value);
  void ApplySorting();
  bool ApplyParallax(std::string_view name, float value);
  void ApplyPerspective();
  void ApplyCameraFade(bool on);

  SceneRuntimeContext& context_;
  std::unique_ptr<wpscene::WPSceneGeneral> current_;                // only the fields that scripts know mean anything
  std::unordered_map<const GeneralField*, DynamicValue*> drivers_;  // of the context's values
  std::uint32_t pendingRebuild_ = 0;
  PostProcessFactory factory_;
  BloomWriter bloomWriter_;
  std::shared_ptr<SceneForceState> sceneForces_;
};

}  // namespace zadaradud
