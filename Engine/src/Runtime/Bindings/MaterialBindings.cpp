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
#include "Runtime/Settings/NodeVec3Animation.h"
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
  std::erase_if(materialAlphaBindings_, [&](const auto& binding) { return isGone(binding.material); });
  std::erase_if(materialColorBindings_,
                [&](const auto& binding) { return std::ranges::all_of(binding.materials, isGone); });
}

void MaterialBindings::ForgetValues(const std::unordered_set<const DynamicValue*>& gone) {
  std::erase_if(materialConstantBindings_, [&](const auto& binding) { return gone.contains(binding.value); });
}

void MaterialBindings::RegisterMaterialAlphaAnimation(Material material,
                                                      std::shared_ptr<ScalarAnimationPlayback> playback) {
  if (!material || !playback) return;
  ApplyMaterialAlpha(*material, playback->Value());
  const bool first = std::ranges::find(materialAlphaBindings_, playback, &MaterialAlphaBinding::playback) ==
                     materialAlphaBindings_.end();
  materialAlphaBindings_.push_back({material, playback, playback->frame, first});
}

void MaterialBindings::ForgetAlphaAnimation(const SceneMaterial& material) {
  for (MaterialAlphaBinding& binding : materialAlphaBindings_)
    if (binding.material.lock().get() == &material) binding.material.reset();
  // The one that moves the playback stays, for the others.
  std::erase_if(materialAlphaBindings_,
                [](const auto& binding) { return binding.material.expired() && !binding.advances; });
}

void MaterialBindings::ApplyMaterialAlphaBindings() {
  for (MaterialAlphaBinding& binding : materialAlphaBindings_) {
    if (binding.playback->frame == binding.playbackFrame) continue;
    binding.playbackFrame = binding.playback->frame;
    if (const std::shared_ptr<SceneMaterial> material = binding.material.lock())
      ApplyMaterialAlpha(*material, binding.playback->Value());
  }
}

void MaterialBindings::BindMaterialAlpha(Material material, Value value) {
  if (!material) return;
  context_.values->RegisterDynamicValueListener(
      std::move(value),
      [material = std::move(material)](const DynamicValue& v) { ApplyMaterialAlpha(*material, v.getFloat()); }, true);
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

void MaterialBindings::RegisterMaterialColorAnimation(Materials materials,
                                                      std::shared_ptr<const NodeVec3Animation> animation) {
  if (materials.empty() || !animation) return;
  MaterialColorBinding& binding = materialColorBindings_.emplace_back();
  binding.materials.assign(materials.begin(), materials.end());
  binding.animation = std::move(animation);
  ApplyMaterialColorAnimation(binding);
}

void MaterialBindings::ApplyMaterialColorAnimation(MaterialColorBinding& binding) {
  const ScalarAnimationPlayback* const clock = binding.animation->clock.get();
  if (!clock || clock->frame == binding.animationFrame) return;
  binding.animationFrame = clock->frame;
  const Vector3f colour = binding.animation->Value();
  for (const std::weak_ptr<SceneMaterial>& held : binding.materials)
    if (const std::shared_ptr<SceneMaterial> material = held.lock()) ApplyMaterialColor(*material, colour);
}

void MaterialBindings::ApplyMaterialColorBindings() {
  for (MaterialColorBinding& binding : materialColorBindings_) ApplyMaterialColorAnimation(binding);
}

void MaterialBindings::AdvanceClocks(double dt) {
  for (MaterialAlphaBinding& binding : materialAlphaBindings_)
    if (binding.advances) context_.clocks->AdvanceUnlessRegistered(*binding.playback, dt);
}

bool MaterialBindings::AlphaAnimationRuns() const {
  return std::ranges::any_of(materialAlphaBindings_, [](const MaterialAlphaBinding& binding) {
    return SettingClocks::Runs(*binding.playback);
  });
}

bool MaterialBindings::ConstantsChangeByThemselves() const {
  return std::ranges::any_of(materialConstantBindings_, [](const MaterialConstantBinding& binding) {
    return binding.scripted ||
           (binding.animation && binding.animation->clock && SettingClocks::Runs(*binding.animation->clock));
  });
}

void MaterialBindings::ForgetLayer(std::string_view layer) { Erase(layerColorValues_, layer); }

void MaterialBindings::SaveLayer(std::string_view layer, LayerRestorers& restorers) {
  SaveRecord(layerColorValues_, layer, restorers);
}

MaterialBindings::Counts MaterialBindings::BindingCounts() const {
  return {materialConstantBindings_.size(), materialAlphaBindings_.size(), materialColorBindings_.size()};
}

void MaterialBindings::TrimBindings(const Counts& counts) {
  while (materialConstantBindings_.size() > counts.constants) materialConstantBindings_.pop_back();
  while (materialAlphaBindings_.size() > counts.alphas) materialAlphaBindings_.pop_back();
  while (materialColorBindings_.size() > counts.colours) materialColorBindings_.pop_back();
}

}  // namespace zadaradud
