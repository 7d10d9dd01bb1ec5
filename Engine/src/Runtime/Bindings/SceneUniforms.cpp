#include "Runtime/Bindings/SceneUniforms.h"

#include <algorithm>
#include <utility>

#include "Runtime/DynamicValue.h"
#include "Runtime/Layers/DrawnNodes.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/LiveValues.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"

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

void SceneUniforms::WriteSceneGeneralUniform(std::string_view name, const ShaderValue& value) {
  const auto known = std::ranges::find(sceneUniformBindings_, name, &SceneUniformBinding::name);
  if (known != sceneUniformBindings_.end()) {
    known->current = value;
    return WriteEverywhere(*known);
  }
  sceneUniformBindings_.push_back({.name = std::string(name), .current = value});
  WriteEverywhere(sceneUniformBindings_.back());
  if (context_.scene) AddSceneUniformMaterials(*context_.scene->sceneGraph);
}

void SceneUniforms::AddSceneUniformMaterial(std::shared_ptr<SceneMaterial> material) {
  if (!material || !HasSceneUniforms() || !materials_.insert(material).second) return;
  for (const SceneUniformBinding& binding : sceneUniformBindings_)
    WriteSceneUniform(*material, binding.name, binding.current);
  if (materials_.size() < sweepAt_) return;
  std::erase_if(materials_, [](const std::weak_ptr<SceneMaterial>& held) { return held.expired(); });
  sweepAt_ = 2 * materials_.size();
}

void SceneUniforms::AddSceneUniformMaterials(const SceneNode& start) {
  if (!HasSceneUniforms()) return;
  std::vector<const SceneNode*> nodes = SubtreeOf(start);
  if (const Scene* const scene = context_.scene) {
    for (const auto& [name, camera] : scene->cameras)
      if (camera && camera->effectLayer) AppendNodesOf(*camera->effectLayer, nodes);
    for (const std::shared_ptr<ScenePostProcess>& process : scene->postProcess) AppendNodesOf(*process, nodes);
  }
  for (const SceneNode* node : nodes) {
    if (!node->mesh) continue;
    for (const std::shared_ptr<SceneMaterial>& material : node->mesh->materials) AddSceneUniformMaterial(material);
  }
}

void SceneUniforms::WriteEverywhere(const SceneUniformBinding& binding) {
  std::erase_if(materials_, [&](const std::weak_ptr<SceneMaterial>& held) {
    const std::shared_ptr<SceneMaterial> material = held.lock();
    if (material) WriteSceneUniform(*material, binding.name, binding.current);
    return !material;
  });
}

void SceneUniforms::ApplySceneUniformBindings() {
  for (SceneUniformBinding& binding : sceneUniformBindings_) {
    bool changed = false;
    for (std::size_t i = 0; i < binding.values.size(); ++i)
      changed |= std::exchange(binding.seenVersions[i], binding.values[i]->version()) != binding.values[i]->version();
    if (!changed) continue;
    binding.current = binding.compose(binding.values);
    WriteEverywhere(binding);
  }
}

}  // namespace zadaradud
