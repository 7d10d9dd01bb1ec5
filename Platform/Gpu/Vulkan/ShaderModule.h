#pragma once
#include <utility>

#include "Platform/Gpu/Vulkan/VulkanLibrary.h"

#include <vulkan/vulkan.h>

namespace gpu {

// A function in the driver's hands, for as long as a pipeline is being made of it.
class ShaderModule {
 public:
  ShaderModule(VkDevice device, const VulkanFunction& function) : device_(device), function_(&function) {
    const VkShaderModuleCreateInfo info{.sType = VK_STRUCTURE_TYPE_SHADER_MODULE_CREATE_INFO,
                                        .codeSize = function.spirv.size() * sizeof(uint32_t),
                                        .pCode = function.spirv.data()};
    vkCreateShaderModule(device, &info, nullptr, &module_);
  }
  ShaderModule(ShaderModule&& other) noexcept
      : device_(other.device_), function_(other.function_), module_(std::exchange(other.module_, {})) {}
  ~ShaderModule() {
    if (module_) vkDestroyShaderModule(device_, module_, nullptr);
  }

  VkPipelineShaderStageCreateInfo stage() const {
    constexpr VkShaderStageFlagBits stages[] = {VK_SHADER_STAGE_VERTEX_BIT, VK_SHADER_STAGE_FRAGMENT_BIT,
                                                VK_SHADER_STAGE_COMPUTE_BIT};
    return {.sType = VK_STRUCTURE_TYPE_PIPELINE_SHADER_STAGE_CREATE_INFO,
            .stage = stages[size_t(function_->stage)],
            .module = module_,
            .pName = function_->interface.entry.c_str()};
  }

 private:
  VkDevice device_;
  const VulkanFunction* function_;
  VkShaderModule module_{};
};

}  // namespace gpu
