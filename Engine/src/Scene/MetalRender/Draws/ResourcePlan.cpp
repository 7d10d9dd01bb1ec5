#include "Scene/MetalRender/Draws/ResourcePlan.h"

#include <algorithm>
#include <charconv>

namespace zadaradud {
namespace {

// Digits alone, and no other way to write the same number.
std::optional<std::uint64_t> PlainNumber(std::string_view digits) {
  if (digits.empty() || digits[0] == '-' || (digits[0] == '0' && digits.size() > 1)) return std::nullopt;
  std::uint64_t number = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
  if (error != std::errc{} || end != digits.data() + digits.size()) return std::nullopt;
  return number;
}

std::optional<std::uint64_t> NumberAfter(std::string_view prefix, std::string_view name) {
  return name.starts_with(prefix) ? PlainNumber(name.substr(prefix.size())) : std::nullopt;
}

}  // namespace

std::optional<std::uint32_t> render::CustomShaderTextureSlot(std::string_view name) {
  const auto slot = NumberAfter("g_Texture", name);
  return slot && *slot <= 12 ? std::optional(static_cast<std::uint32_t>(*slot)) : std::nullopt;
}

namespace metal {

std::optional<std::uint64_t> VideoChromaSlot(std::string_view name, std::string_view prefix) {
  return NumberAfter(prefix, name);
}

namespace {

class Planner {
 public:
  Planner(const MetalShaderReflection& reflection, MetalResourcePlan& plan) : reflection_(reflection), plan_(plan) {}

  // An empty text when all is well.
  std::string place(const SceneMetalBinding& binding, std::int32_t StageIndices::*stage) {
    if (binding.set != 0) return "a shader binds a resource outside descriptor set 0";
    const auto index = static_cast<std::int32_t>(binding.slot);

    const MetalUniformBlock* block = reflection_.uniformBlocks.empty() ? nullptr : &reflection_.uniformBlocks.front();
    if (binding.name == "GlobalUniforms" || (block && binding.name == block->name)) {
      if (binding.kind != MetalSlotKind::Buffer)
        return "a shader binds its uniform block as something other than a buffer";
      if (block) plan_.uniformBuffer.*stage = index;
      return {};
    }
    if (const auto slot = VideoChromaSlot(binding.name, "_we_VideoChroma")) {
      if (binding.kind != MetalSlotKind::Texture)
        return "a shader binds a video plane as something other than a texture";
      plan_.chromaTexture.*stage = index;
      return useVideoPlane(*slot);
    }
    if (const auto slot = VideoChromaSlot(binding.name, "_we_Sampler__we_VideoChroma")) {
      if (binding.kind != MetalSlotKind::Sampler) return "a shader binds a video plane sampler as something else";
      plan_.chromaSampler.*stage = index;
      return useVideoPlane(*slot);
    }
    if (const auto slot = render::CustomShaderTextureSlot(binding.name)) {
      if (binding.kind == MetalSlotKind::Buffer && isActive(*slot) && *slot < plan_.slots.size())
        return "a shader binds a texture as a buffer";
      return bind(*slot, binding.kind == MetalSlotKind::Sampler, stage, index);
    }
    if (binding.name.starts_with(kSamplerPrefix)) {
      const std::string_view texture = std::string_view(binding.name).substr(kSamplerPrefix.size());
      if (const auto slot = render::CustomShaderTextureSlot(texture)) return bind(*slot, true, stage, index);
    }
    if (binding.kind == MetalSlotKind::Buffer)
      return "a shader binds a resource the native renderer does not recognise: " + binding.name;
    if (binding.kind == MetalSlotKind::Texture) plan_.unknownTextures[binding.name].*stage = index;
    return {};
  }

 private:
  bool isActive(std::uint32_t slot) const {
    return std::ranges::find(reflection_.activeTextureSlots, slot) != reflection_.activeTextureSlots.end();
  }

  std::string useVideoPlane(std::uint64_t slot) {
    if (plan_.videoPlaneSlot.value_or(slot) != slot) return "a shader binds more than one video plane";
    plan_.videoPlaneSlot = slot;
    return {};
  }

  std::string bind(std::uint32_t slot, bool isSampler, std::int32_t StageIndices::*stage, std::int32_t index) {
    if (!isActive(slot)) return {};
    if (slot >= plan_.slots.size())
      return "a shader samples texture slot " + std::to_string(slot) + ", which the material does not have";
    MetalRenderTextureSlotBinding& bound = plan_.slots[slot];
    StageIndices& indices =  // by name: g++ 12 writes to a copy when ".*" follows the condition itself
        isSampler ? bound.sampler : bound.texture;
    indices.*stage = index;
    return {};
  }

  const MetalShaderReflection& reflection_;
  MetalResourcePlan& plan_;
};

// What the shader expects in its slots, so that nothing else is bound there.
void DescribeSlots(const MetalShaderReflection& reflection, std::span<MetalRenderTextureSlotBinding> slots) {
  for (const MetalDescriptorBinding& binding : reflection.descriptorBindings) {
    std::string_view name = binding.name;
    const bool isSampler = name.starts_with(kSamplerPrefix);
    if (isSampler) name.remove_prefix(kSamplerPrefix.size());
    const auto slot = render::CustomShaderTextureSlot(name);
    if (!slot || *slot >= slots.size()) continue;
    if (isSampler)
      slots[*slot].comparison = binding.comparison;
    else if (binding.kind == MetalDescriptorBinding::Kind::SampledImage)
      slots[*slot].image = binding.image;
  }
}

}  // namespace

bool BuildMetalResourcePlan(std::span<const SceneMetalStage> stages, const MetalShaderReflection& reflection,
                            std::size_t slotCount, MetalResourcePlan& plan, std::string& error) {
  plan = {};
  plan.slots.resize(slotCount);
  Planner planner(reflection, plan);
  for (const SceneMetalStage& stage : stages) {
    for (const SceneMetalBinding& binding : stage.bindings) {
      error = planner.place(binding, stage.fragment ? &StageIndices::fragment : &StageIndices::vertex);
      if (!error.empty()) return false;
    }
  }
  DescribeSlots(reflection, plan.slots);
  return true;
}

}  // namespace metal
}  // namespace zadaradud
