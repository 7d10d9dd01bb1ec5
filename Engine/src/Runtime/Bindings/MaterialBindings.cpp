#include "Runtime/Bindings/MaterialBindings.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "Runtime/Bindings/MaterialTint.h"
#include "Runtime/DynamicValue.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Scripts/ScriptedDynamicValue.h"
#include "Runtime/Settings/LiveValues.h"
#include "Runtime/Settings/SettingClocks.h"
#include "Scene/SceneMaterial.h"

namespace zadaradud {

namespace {

bool IsSame(const std::weak_ptr<SceneMaterial>& held, const std::shared_ptr<SceneMaterial>& material) {
  return !held.owner_before(material) && !material.owner_before(held);
}

ShaderValue ConstantFromText(std::string_view text) {
  std::array<float, 16> numbers{};
  std::size_t count = 0, position = 0;
  while (count < numbers.size() && ReadLeadingNumber(text, position, numbers[count])) ++count;
  return {numbers.data(), std::max<std::size_t>(count, 1)};
}

ShaderValue ConstantFrom(const DynamicValue& value) {
  switch (value.getType()) {
    case DynamicValueType::Vec4:
    case DynamicValueType::IVec4:
      return value.getVec4();
    case DynamicValueType::Vec3:
    case DynamicValueType::IVec3:
      return value.getVec3();
    case DynamicValueType::Vec2:
    case DynamicValueType::IVec2:
      return value.getVec2();
    case DynamicValueType::Float:
    case DynamicValueType::Int:
    case DynamicValueType::Bool:
      return value.getFloat();
    case DynamicValueType::String:
      return ConstantFromText(value.getString());
    case DynamicValueType::Null:
      break;
  }
  return 0.0f;
}

ShaderValue ConstantAt(const MaterialConstantAnimation& animation, double frame) {
  std::array<float, 4> numbers{};
  const std::size_t count = std::clamp<std::size_t>(animation.count, 1, numbers.size());
  for (std::size_t i = 0; i < count; ++i) numbers[i] = animation.curves[i].EvaluateFrame(frame);
  return {numbers.data(), count};
}

}  // namespace

void MaterialBindings::RegisterMaterialConstant(Material material, std::string constant, Value value,
                                                std::shared_ptr<const MaterialConstantAnimation> animation) {
  if (!material || constant.empty() || !value) return;
  DynamicValue* const bound = context_.values->Own(std::move(value));
  materialConstantBindings_.push_back({material, std::move(constant), bound, IsScripted(*bound), std::move(animation)});
  SyncMaterialConstant(materialConstantBindings_.back(), *material);
}

void MaterialBindings::SyncMaterialConstant(MaterialConstantBinding& binding, SceneMaterial& material) {
  if (binding.animation) {
    const double frame = binding.animation->clock ? binding.animation->clock->frame : 0;
    if (frame != binding.animationFrame) binding.cache = ConstantAt(*binding.animation, frame);
    binding.animationFrame = frame;
  } else if (binding.cache.empty() || binding.value->version() != binding.seenVersion) {
    binding.cache = ConstantFrom(*binding.value);
    binding.seenVersion = binding.value->version();
  }

  const auto constant = material.constants.find(binding.constant);
  if (constant == material.constants.end())
    material.constants.emplace(binding.constant, binding.cache);
  else if (constant->second != binding.cache)
    constant->second = binding.cache;
}

void MaterialBindings::ApplyMaterialConstantBindings() {
  std::shared_ptr<SceneMaterial> material;  // mostly the same for several bindings in a row
  for (MaterialConstantBinding& binding : materialConstantBindings_) {
    if (!IsSame(binding.material, material)) material = binding.material.lock();
    if (material) SyncMaterialConstant(binding, *material);
  }
}

void MaterialBindings::CopyMaterialConstants(const Materials& originals, const Materials& copies) {
  for (std::size_t i = 0, count = materialConstantBindings_.size(); i < count; ++i) {
    for (std::size_t slot = 0; slot < originals.size(); ++slot) {
      if (!originals[slot] || !IsSame(materialConstantBindings_[i].material, originals[slot])) continue;
      const MaterialConstantBinding& original = materialConstantBindings_[i];
      MaterialConstantBinding copy{copies[slot], original.constant, original.value, original.scripted,
                                   original.animation};
      SyncMaterialConstant(materialConstantBindings_.emplace_back(std::move(copy)), *copies[slot]);
    }
  }
}

void MaterialBindings::AdoptMaterialConstant(const Material& material, std::string_view constant) {
  const ShaderValue* const written = Find(material->constants, constant);
  for (MaterialConstantBinding& binding : materialConstantBindings_) {
    if (!written || !IsSame(binding.material, material) || binding.constant != constant) continue;
    binding.cache = *written;
    binding.seenVersion = binding.value->version();
  }
}

void MaterialBindings::ForgetMaterials(const std::unordered_set<const SceneMaterial*>& gone) {
  const auto isGone = [&](const std::weak_ptr<SceneMaterial>& held) {
    const std::shared_ptr<SceneMaterial> material = held.lock();
    return !material || gone.contains(material.get());
  };
  std::erase_if(materialConstantBindings_, [&](const auto& binding) { return isGone(binding.material); });
}

void MaterialBindings::ForgetValues(const std::unordered_set<const DynamicValue*>& gone) {
  std::erase_if(materialConstantBindings_, [&](const auto& binding) { return gone.contains(binding.value); });
}

void MaterialBindings::BindMaterialColor(std::string layer, Materials materials, Value value, bool callNow) {
  if (materials.empty() || !value) return;
  if (!layer.empty()) layerColorValues_[std::move(layer)] = value.get();
  context_.values->RegisterDynamicValueListener(
      std::move(value),
      [materials = std::move(materials)](const DynamicValue& v) {
        for (const Material& material : materials)
          if (material) ApplyMaterialColor(*material, v.getVec3());
      },
      callNow);
}

DynamicValue* MaterialBindings::LayerColorValue(std::string_view layer) const {
  DynamicValue* const* value = Find(layerColorValues_, layer);
  return value ? *value : nullptr;
}

void MaterialBindings::BindMaterialBrightness(Materials materials, Value value) {
  context_.values->RegisterDynamicValueListener(
      std::move(value),
      [materials = std::move(materials)](const DynamicValue& v) {
        if (!std::isfinite(v.getFloat())) return;
        for (const Material& material : materials)
          if (material) ApplyMaterialBrightness(*material, v.getFloat());
      },
      true);
}

bool MaterialBindings::ConstantsChangeByThemselves() const {
  return std::ranges::any_of(materialConstantBindings_, [](const MaterialConstantBinding& binding) {
    return (binding.scripted && IsScripted(*binding.value)) ||
           (binding.animation && binding.animation->clock && SettingClocks::Runs(*binding.animation->clock));
  });
}

void MaterialBindings::ForgetLayer(std::string_view layer) { Erase(layerColorValues_, layer); }

void MaterialBindings::SaveLayer(std::string_view layer, LayerRestorers& restorers) {
  SaveRecord(layerColorValues_, layer, restorers);
}

void MaterialBindings::TrimConstants(std::size_t count) {
  while (materialConstantBindings_.size() > count) materialConstantBindings_.pop_back();
}

}  // namespace zadaradud
