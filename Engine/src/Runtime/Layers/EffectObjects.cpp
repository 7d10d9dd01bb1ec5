#include "Runtime/Layers/EffectObjects.h"

#include <algorithm>
#include <array>
#include <ranges>
#include <utility>

#include "Runtime/Bindings/MaterialBindings.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/Layers/EffectCards.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Runtime/Texts/TextCards.h"
#include "Scene/Scene.h"
#include "Scene/SceneImageEffect.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

// Empty when the pass has no such constant.
std::string EffectPassUniform(const EffectMaterialPass& pass, std::string_view constant) {
  if (!pass.material || constant.empty()) return {};
  if (const std::string* const uniform = Find(pass.aliases, constant)) return *uniform;
  return pass.material->constants.contains(constant) ? std::string(constant) : std::string();
}

const ShaderValue* DeclaredValue(const SceneMaterial& material, std::string_view uniform) {
  return material.shader ? Find(material.shader->defaultUniforms, uniform) : nullptr;
}

// Fewer numbers than it has leave the rest alone.
void WriteConstant(SceneMaterial& material, const std::string& uniform, std::span<const float> values) {
  ShaderValue& stored = material.constants[uniform];
  if (values.size() >= stored.size())
    stored.Assign(values);
  else
    std::ranges::copy(values, stored.data());
}

}  // namespace

std::string EffectObjects::RegisterEffectObject(std::string_view layer, std::shared_ptr<SceneImageEffect> effect,
                                                std::string_view name, std::vector<EffectMaterialPass> passes,
                                                bool listed) {
  if (!effect) return {};
  std::string id = "effect:" + std::to_string(context_.clocks->NextKeyNumber());
  effectObjects_.emplace(id, EffectObject{std::string(name), std::move(effect), std::move(passes)});
  const std::string owner = context_.nodes->ResolveLayerName(layer);
  if (owner.empty()) return id;
  LayerEffects& effects = layerEffects_[owner];
  (listed ? effects.listed : effects.unlisted).push_back(id);
  return id;
}

void EffectObjects::ForgetLayer(std::string_view layer) {
  const auto effects = layerEffects_.find(layer);
  if (effects == layerEffects_.end()) return;
  for (const std::string& id : effects->second.listed) effectObjects_.erase(id);
  for (const std::string& id : effects->second.unlisted) effectObjects_.erase(id);
  layerEffects_.erase(effects);
}

void EffectObjects::SaveLayer(std::string_view layer, LayerRestorers& restorers) {
  const LayerEffects* const effects = Find(layerEffects_, layer);
  if (!effects) return;
  SaveRecord(layerEffects_, layer, restorers);
  for (const std::string& id : effects->listed) SaveRecord(effectObjects_, id, restorers);
  for (const std::string& id : effects->unlisted) SaveRecord(effectObjects_, id, restorers);
}

std::span<const std::string> EffectObjects::ListedEffects(std::string_view layer) const {
  const LayerEffects* const effects = Find(layerEffects_, context_.nodes->ResolveLayerName(layer));
  return effects ? std::span(effects->listed) : std::span<const std::string>();
}

std::size_t EffectObjects::LayerEffectCount(std::string_view layer) const { return ListedEffects(layer).size(); }

std::string EffectObjects::LayerEffectReference(std::string_view layer, std::size_t index) const {
  const std::span<const std::string> ids = ListedEffects(layer);
  return index < ids.size() ? ids[index] : std::string();
}

std::string EffectObjects::LayerEffectReferenceByName(std::string_view layer, std::string_view name) const {
  if (name.empty()) return {};
  for (const std::string& id : ListedEffects(layer) | std::views::reverse)
    if (EffectObjectName(id) == name) return id;
  return {};
}

bool EffectObjects::HasEffectObject(std::string_view id) const { return effectObjects_.contains(id); }

std::string EffectObjects::EffectObjectName(std::string_view id) const {
  const EffectObject* const object = Find(effectObjects_, id);
  return object ? object->name : std::string();
}

bool EffectObjects::EffectObjectVisible(std::string_view id) const {
  const EffectObject* const object = Find(effectObjects_, id);
  return object && object->effect->visible;
}

bool EffectObjects::SetEffectObjectVisible(std::string_view id, bool visible) {
  const EffectObject* const object = Find(effectObjects_, id);
  if (!object) return false;
  SceneImageEffect& effect = *object->effect;
  if (DynamicValue* const bound = context_.cards->EffectVisibilityValue(&effect)) {
    bound->update(visible);
  } else if (std::exchange(effect.visible, visible) != visible) {
    context_.changes->MarkSceneGraphMutated("effect-visibility");
    context_.textCards->RefreshTextEffectGates(effect);
  }
  return true;
}

std::span<const EffectMaterialPass> EffectObjects::PassesOf(std::string_view id) const {
  const EffectObject* const object = Find(effectObjects_, id);
  return object ? std::span(object->passes) : std::span<const EffectMaterialPass>();
}

std::size_t EffectObjects::EffectMaterialCount(std::string_view id) const { return PassesOf(id).size(); }

int EffectObjects::EffectMaterialIndexByName(std::string_view id, std::string_view pass) const {
  const std::span<const EffectMaterialPass> passes = PassesOf(id);
  for (std::size_t i = passes.size(); i-- > 0;)
    if (pass.empty() || passes[i].name == pass) return static_cast<int>(i);
  return -1;
}

std::vector<float> EffectObjects::EffectMaterialConstant(std::string_view id, std::size_t index,
                                                         std::string_view constant) const {
  const std::span<const EffectMaterialPass> passes = PassesOf(id);
  const std::string uniform = index < passes.size() ? EffectPassUniform(passes[index], constant) : std::string();
  if (uniform.empty()) return {};
  const SceneMaterial& material = *passes[index].material;
  const ShaderValue* value = Find(material.constants, uniform);
  if (!value) value = DeclaredValue(material, uniform);
  return value ? std::vector(value->values().begin(), value->values().end()) : std::vector<float>();
}

bool EffectObjects::SetEffectMaterialConstant(std::string_view id, std::size_t index, std::string_view constant,
                                              std::span<const float> values) {
  const std::span<const EffectMaterialPass> passes = PassesOf(id);
  const std::string uniform = index < passes.size() ? EffectPassUniform(passes[index], constant) : std::string();
  if (uniform.empty() || values.empty()) return false;
  const EffectMaterialPass& pass = passes[index];
  if (const ShaderValue* const declared = DeclaredValue(*pass.material, uniform); declared && !declared->empty())
    values = values.first(std::min(values.size(), declared->size()));

  WriteConstant(*pass.material, uniform, values);
  const std::shared_ptr<SceneMaterial> drawn =
      pass.node && pass.node->mesh ? pass.node->mesh->FirstMaterial() : nullptr;
  if (drawn && drawn != pass.material) WriteConstant(*drawn, uniform, values);
  context_.materials->AdoptMaterialConstant(pass.material, uniform);
  return true;
}

bool EffectObjects::SetEffectMaterialProperty(std::string_view id, std::string_view property,
                                              std::span<const float> values, bool convertDegrees) {
  std::array<float, 4> numbers{};
  if (values.empty() || values.size() > numbers.size()) return false;
  const std::span<const EffectMaterialPass> passes = PassesOf(id);
  bool written = false;
  for (std::size_t i = 0; i < passes.size(); ++i) {
    if (!passes[i].aliases.contains(property)) continue;
    std::ranges::copy(values, numbers.begin());
    constexpr float kRadiansPerDegree = 0.017453292f;
    if (convertDegrees && passes[i].radianAliases.contains(property)) numbers[0] *= kRadiansPerDegree;
    written |= SetEffectMaterialConstant(id, i, property, {numbers.data(), values.size()});
  }
  return written;
}

bool EffectObjects::RunEffectFunction(std::string_view id, std::string_view name) {
  const EffectObject* const object = Find(effectObjects_, id);
  if (!object || !context_.scene) return false;
  const std::vector<SceneImageEffect::Function>& functions = object->effect->functions;
  const auto function = std::ranges::find(functions, name, &SceneImageEffect::Function::name);
  if (function == functions.end()) return false;
  std::vector<Scene::EffectClear>& queued = context_.scene->effectClears;
  for (const SceneImageEffect::Function::Clear& clear : function->clears) {
    // Only the last clear of a target shows, however often a script asks within a frame.
    std::erase_if(queued, [&](const Scene::EffectClear& other) { return other.target == clear.target; });
    queued.push_back({clear.target, clear.colour});
  }
  return true;
}

}  // namespace zadaradud
