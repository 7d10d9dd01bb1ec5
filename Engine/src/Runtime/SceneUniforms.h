// Uniforms that have one value for the whole scene, such as its ambient light. Every material that has a constant of
// that name receives the value.
#pragma once

#include <functional>
#include <memory>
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
  bool HasSceneUniforms() const;
  void AddSceneUniformMaterial(std::shared_ptr<SceneMaterial> material);
  void ForgetSceneUniformMaterial(const std::shared_ptr<SceneMaterial>& material);
  void ApplySceneUniformBindings();

 private:
  SceneRuntimeContext& context_;
};

}  // namespace zadaradud
