#include "Platform/Gpu/Vulkan/ArgumentLayouts.h"

#include <algorithm>

#include "Platform/Gpu/Pipeline.h"

namespace gpu {
namespace {

VkDescriptorType typeOf(Resource kind) {
  switch (kind) {
    case Resource::Uniforms:
      return VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER_DYNAMIC;
    case Resource::Texture:
      return VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE;
    case Resource::StorageTexture:
      return VK_DESCRIPTOR_TYPE_STORAGE_IMAGE;
    case Resource::Sampler:
      return VK_DESCRIPTOR_TYPE_SAMPLER;
  }
  return VK_DESCRIPTOR_TYPE_MAX_ENUM;
}

uint32_t numberOf(const ShaderBinding& binding) {
  switch (binding.kind) {
    case Resource::Uniforms:
      return binding.index;
    case Resource::Sampler:
      return kSamplerBinding + binding.index;
    default:
      return kTextureBinding + binding.index;
  }
}

VkShaderStageFlags flagOf(Stage stage) {
  constexpr VkShaderStageFlags flags[] = {VK_SHADER_STAGE_VERTEX_BIT, VK_SHADER_STAGE_FRAGMENT_BIT,
                                          VK_SHADER_STAGE_COMPUTE_BIT};
  return flags[size_t(stage)];
}

}  // namespace

ArgumentLayouts::~ArgumentLayouts() {
  for (const auto& [stages, layout] : pipelines_) vkDestroyPipelineLayout(driver_.device, layout.handle, nullptr);
  for (const auto& stage : stages_)
    for (const auto& layout : stage) {
      if (layout->update) vkDestroyDescriptorUpdateTemplate(driver_.device, layout->update, nullptr);
      vkDestroyDescriptorSetLayout(driver_.device, layout->set, nullptr);
    }
}

const StageLayout* ArgumentLayouts::forStage(Stage stage, std::vector<ShaderBinding> bindings) {
  std::sort(bindings.begin(), bindings.end(),
            [](const auto& left, const auto& right) { return numberOf(left) < numberOf(right); });
  std::lock_guard lock(mutex_);
  auto& known = stages_[size_t(stage)];
  for (const auto& layout : known)
    if (layout->bindings == bindings) return layout.get();
  auto layout = std::make_unique<StageLayout>();
  layout->bindings = std::move(bindings);
  if (!complete(*layout, stage)) return nullptr;
  return known.emplace_back(std::move(layout)).get();
}

bool ArgumentLayouts::complete(StageLayout& layout, Stage stage) {
  std::vector<VkDescriptorSetLayoutBinding> bindings;
  std::vector<VkDescriptorUpdateTemplateEntry> entries;
  for (const ShaderBinding& each : layout.bindings) {
    if (each.kind == Resource::Uniforms) layout.buffers |= 1u << each.index;
    entries.push_back({.dstBinding = numberOf(each),
                       .descriptorCount = 1,
                       .descriptorType = typeOf(each.kind),
                       .offset = entries.size() * sizeof(DescriptorFacts),
                       .stride = sizeof(DescriptorFacts)});
    bindings.push_back({.binding = numberOf(each),
                        .descriptorType = typeOf(each.kind),
                        .descriptorCount = 1,
                        .stageFlags = flagOf(stage)});
  }
  const VkDescriptorSetLayoutCreateInfo set{.sType = VK_STRUCTURE_TYPE_DESCRIPTOR_SET_LAYOUT_CREATE_INFO,
                                            .bindingCount = uint32_t(bindings.size()),
                                            .pBindings = bindings.data()};
  if (vkCreateDescriptorSetLayout(driver_.device, &set, nullptr, &layout.set) != VK_SUCCESS) return false;
  if (entries.empty()) return true;
  const VkDescriptorUpdateTemplateCreateInfo update{.sType = VK_STRUCTURE_TYPE_DESCRIPTOR_UPDATE_TEMPLATE_CREATE_INFO,
                                                    .descriptorUpdateEntryCount = uint32_t(entries.size()),
                                                    .pDescriptorUpdateEntries = entries.data(),
                                                    .templateType = VK_DESCRIPTOR_UPDATE_TEMPLATE_TYPE_DESCRIPTOR_SET,
                                                    .descriptorSetLayout = layout.set};
  if (vkCreateDescriptorUpdateTemplate(driver_.device, &update, nullptr, &layout.update) == VK_SUCCESS) return true;
  vkDestroyDescriptorSetLayout(driver_.device, layout.set, nullptr);
  return false;
}

const PipelineLayout* ArgumentLayouts::forStages(std::array<const StageLayout*, 3> stages) {
  if (std::find(stages.begin(), stages.end(), nullptr) != stages.end()) return nullptr;
  std::lock_guard lock(mutex_);
  if (const auto known = pipelines_.find(stages); known != pipelines_.end()) return &known->second;
  const VkDescriptorSetLayout sets[] = {stages[0]->set, stages[1]->set, stages[2]->set};
  const VkPipelineLayoutCreateInfo info{
      .sType = VK_STRUCTURE_TYPE_PIPELINE_LAYOUT_CREATE_INFO, .setLayoutCount = 3, .pSetLayouts = sets};
  PipelineLayout layout{.stages = stages};
  if (vkCreatePipelineLayout(driver_.device, &info, nullptr, &layout.handle) != VK_SUCCESS) return nullptr;
  return &pipelines_.emplace(stages, layout).first->second;
}

}  // namespace gpu
