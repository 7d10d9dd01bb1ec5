// Uniforms that have one value for the whole scene, such as its ambient light. Every material that has a constant of
// that name receives the value.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "Shader/ShaderValue.h"

namespace zadaradud {

class DynamicValue;
class SceneRuntimeContext;
struct SceneMaterial;

class SceneUniforms {
 public:
  using Compose = std::function<ShaderValue(std::span<const DynamicValue* const> values)>;

  explicit SceneUniforms(SceneRuntimeContext& context) : context_(context) {}

  void RegisterSceneUniform(std::string name, std::vector<std::unique_ptr<DynamicValue>> values, Compose compose);
  bool HasSceneUniforms() const { return !sceneUniformBindings_.empty(); }
  void AddSceneUniformMaterial(std::shared_ptr<SceneMaterial> material);
  void ForgetSceneUniformMaterial(const std::shared_ptr<SceneMaterial>& material);
  void ApplySceneUniformBindings();

 private:
  struct SceneUniformBinding {
    std::string name;
    std::vector<const DynamicValue*> values;  // of the context's values
    std::vector<std::uint64_t> seenVersions;
    Compose compose;
    std::set<std::weak_ptr<SceneMaterial>, std::owner_less<>> materials;
    ShaderValue current;
  };

  SceneRuntimeContext& context_;
  std::vector<SceneUniformBinding> sceneUniformBindings_;
};

}  // namespace zadaradud
