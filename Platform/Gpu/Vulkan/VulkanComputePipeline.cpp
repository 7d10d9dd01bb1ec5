#include "Platform/Gpu/Vulkan/VulkanComputePipeline.h"

#include "Platform/Gpu/Vulkan/ShaderModule.h"
#include "Platform/Gpu/Vulkan/VulkanDevice.h"

namespace gpu {

Ref<VulkanComputePipeline> VulkanComputePipeline::make(VulkanDevice& device, const Ref<Function>& named,
                                                       std::string& error) {
  const auto* function = static_cast<const VulkanFunction*>(named.get());
  if (!function || function->stage != Stage::Compute) {
    error = "it has no function that computes";
    return nullptr;
  }
  auto pipeline = std::make_shared<VulkanComputePipeline>(device);
  pipeline->groupWidth_ = function->interface.groupWidth;
  pipeline->groupHeight_ = function->interface.groupHeight;
  ArgumentLayouts& layouts = device.layouts;
  pipeline->layout_ = layouts.forStages({layouts.forStage(Stage::Vertex, {}), layouts.forStage(Stage::Fragment, {}),
                                         layouts.forStage(Stage::Compute, function->interface.bindings)});
  const ShaderModule module(device.driver.device, *function);
  if (pipeline->layout_ && module.stage().module) {
    const VkComputePipelineCreateInfo info{.sType = VK_STRUCTURE_TYPE_COMPUTE_PIPELINE_CREATE_INFO,
                                           .stage = module.stage(),
                                           .layout = pipeline->layout_->handle};
    if (vkCreateComputePipelines(device.driver.device, {}, 1, &info, nullptr, &pipeline->handle_) == VK_SUCCESS)
      return pipeline;
  }
  error = "the driver could not compile it";
  return nullptr;
}

VulkanComputePipeline::~VulkanComputePipeline() {
  if (handle_) vkDestroyPipeline(device_.driver.device, handle_, nullptr);
}

}  // namespace gpu
