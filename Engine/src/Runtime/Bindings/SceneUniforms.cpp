#include "Runtime/Bindings/SceneUniforms.h"

#include <algorithm>
#include <utility>

#include "Runtime/DynamicValue.h"
#include "Runtime/GeneralSettings.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/LiveValues.h"
#include "Scene/SceneMaterial.h"

namespace zadaradud {

namespace {

void WriteSceneUniform(SceneMaterial& material, const std::string& name, const ShaderValue& value) {
  const auto constant = material.constants.find(name);
  if (constant != material.constants.end() && constant->second != value) constant->second = value;
}

}  // namespace

void SceneUniforms::RegisterSceneUniform(std::string name, std::vector<std::unique_ptr<DynamicValue>> values,
                                         Compose compose) {
  if (name.empty() || values.empty() || !compose) return;
  if (!std::ranges::all_of(values, [](const auto& value) { return value != nullptr; })) return;
  SceneUniformBinding binding{.name = std::move(name), .compose = std::move(compose)};
  for (std::unique_ptr<DynamicValue>& value : values) {
    binding.seenVersions.push_back(value->version());
    binding.values.push_back(context_.values->Own(std::move(value)));
  }
  binding.current = binding.compose(binding.values);
  sceneUniformBindings_.push_back(std::move(binding));
}

void SceneUniforms::AddSceneUniformMaterial(std::shared_ptr<SceneMaterial> material) {
  if (!material) return;
  context_.general->AddSceneGeneralUniformMaterial(material);
  for (SceneUniformBinding& binding : sceneUniformBindings_) {
    if (!material->constants.contains(binding.name)) continue;
    std::erase_if(binding.materials, [](const std::weak_ptr<SceneMaterial>& held) { return held.expired(); });
    if (binding.materials.insert(material).second) WriteSceneUniform(*material, binding.name, binding.current);
  }
}

void SceneUniforms::ForgetSceneUniformMaterial(const std::shared_ptr<SceneMaterial>& material) {
  for (SceneUniformBinding& binding : sceneUniformBindings_) binding.materials.erase(material);
}

void SceneUniforms::ApplySceneUniformBindings() {
  for (SceneUniformBinding& binding : sceneUniformBindings_) {
    bool changed = false;
    for (std::size_t i = 0; i < binding.values.size(); ++i)
      changed |= std::exchange(binding.seenVersions[i], binding.values[i]->version()) != binding.values[i]->version();
    if (!changed) continue;

    binding.current = binding.compose(binding.values);
    std::erase_if(binding.materials, [&](const std::weak_ptr<SceneMaterial>& held) {
      const std::shared_ptr<SceneMaterial> material = held.lock();
      if (material) WriteSceneUniform(*material, binding.name, binding.current);
      return !material;
    });
  }
}

}  // namespace zadaradud
