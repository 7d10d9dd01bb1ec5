// Uniforms that have one value for the whole scene, such as its ambient light. They follow live values, or what a
// script wrote last. Every material that has a constant of that name receives the value.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Shader/ShaderValue.h"

namespace zadaradud {

class DynamicValue;
class SceneNode;
class SceneRuntimeContext;
struct SceneMaterial;

// Fog grows from one density to another between two distances; shaders want the first of each and the difference.
inline ShaderValue FogParams(float start, float end, float startDensity, float endDensity, bool on = true) {
  if (!on) return {0, 0, 0, 0};
  return {start, end - start, startDensity, endDensity - startDensity};
}

class SceneUniforms {
 public:
  using Compose = std::function<ShaderValue(std::span<const DynamicValue* const> values)>;

  explicit SceneUniforms(SceneRuntimeContext& context) : context_(context) {}

  void RegisterSceneUniform(std::string name, std::vector<std::unique_ptr<DynamicValue>> values, Compose compose);
  // Reaches the materials that the scene has, and those that are added later.
  void WriteSceneGeneralUniform(std::string_view name, const ShaderValue& value);
  bool HasSceneUniforms() const { return !sceneUniformBindings_.empty(); }

  // Materials are held weakly, and only once there is a uniform.
  void AddSceneUniformMaterial(std::shared_ptr<SceneMaterial> material);
  // Those of the node and all below it, of the scene's effects, and of its post-processing.
  void AddSceneUniformMaterials(const SceneNode& start);
  void ForgetSceneUniformMaterial(const std::shared_ptr<SceneMaterial>& material) { materials_.erase(material); }

  void ApplySceneUniformBindings();

 private:
  struct SceneUniformBinding {
    std::string name;
    std::vector<const DynamicValue*> values;  // of the context's values; none when only scripts write it
    std::vector<std::uint64_t> seenVersions;
    Compose compose;
    ShaderValue current;
  };

  void WriteEverywhere(const SceneUniformBinding& binding);

  SceneRuntimeContext& context_;
  std::vector<SceneUniformBinding> sceneUniformBindings_;
  std::set<std::weak_ptr<SceneMaterial>, std::owner_less<>> materials_;
  std::size_t sweepAt_ = 0;  // so many of them, and those that are gone are taken out
};

}  // namespace zadaradud
