// The scene's general settings while it runs: bloom, fog, colours, camera, wind and gravity. Scripts read and write
// them by name; a value is one float or three.
//
// Not built yet: what others call already does nothing, and the rest is only declared.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "Shader/ShaderValue.h"

namespace zadaradud {

class DynamicValue;
class SceneRuntimeContext;
class WPPuppetLayer;
struct SceneMaterial;
namespace wpscene {
struct WPSceneGeneral;
}

class GeneralSettings {
 public:
  // Brings the scene's post-processing in line with the settings; true when it changed. The bits say what to rebuild.
  using PostProcessFactory = std::function<bool(std::uint32_t changes)>;
  using BloomWriter = std::function<void(std::string_view setting, const ShaderValue& value)>;

  explicit GeneralSettings(SceneRuntimeContext& context) : context_(context) {}

  // While the scene is built, in this order.
  void RegisterSceneGeneral(const wpscene::WPSceneGeneral& general);
  void RegisterSceneForceSettings(const wpscene::WPSceneGeneral& general);
  void SeedSceneGeneralValue(std::string_view name, std::span<const float> values);
  void CopySceneGeneralSettings(wpscene::WPSceneGeneral& general) const;
  void AliasSceneGeneralDriver(std::string_view name, DynamicValue* value);  // scripts read the value instead
  void SetSceneGeneralBloomWriter(BloomWriter writer);
  void SetSceneGeneralFactory(PostProcessFactory factory);

  std::optional<ShaderValue> SceneGeneralValue(std::string_view name) const;
  bool SetSceneGeneralValue(std::string_view name, std::span<const float> values);
  void CommitSceneGeneralChanges();
  bool RefreshSceneGeneralPostProcesses();  // for new target sizes; true when it changed any

  void WriteSceneGeneralUniform(const std::string& uniform, const ShaderValue& value);
  void AddSceneGeneralUniformMaterial(std::shared_ptr<SceneMaterial> material);

  void RefreshSceneForces();
  void BindPuppetSceneForces(WPPuppetLayer& puppet);

 private:
  SceneRuntimeContext& context_;
};

}  // namespace zadaradud
