#include "Platform/Gpu/Vulkan/VulkanComputeEncoder.h"

#include "Platform/Gpu/Vulkan/VulkanComputePipeline.h"
#include "Platform/Gpu/Vulkan/VulkanDevice.h"
#include "Platform/Gpu/Vulkan/VulkanSampler.h"
#include "Platform/Gpu/Vulkan/VulkanTexture.h"

namespace gpu {

VulkanComputeEncoder::VulkanComputeEncoder(Ref<VulkanCommandBuffer> buffer)
    : device_(buffer->device().shared_from_this()), buffer_(std::move(buffer)), recorder_(buffer_->recorder()) {
  buffer_->opened(*this);
}

void VulkanComputeEncoder::setLabel(std::string_view text) {
  if (!ended_) device_->driver.mark(recorder_.commands(), text);
}

void VulkanComputeEncoder::setPipeline(const Ref<ComputePipeline>& pipeline) {
  if (ended_) return;
  pipeline_ = static_cast<VulkanComputePipeline*>(pipeline.get());
  if (pipeline_) recorder_.keep(*pipeline_);
}

void VulkanComputeEncoder::setTexture(const Ref<Texture>& texture, uint32_t index) {
  if (ended_) return;
  auto* bound = static_cast<VulkanTexture*>(texture.get());
  if (bound) recorder_.keep(*bound);
  arguments_.setTexture(bound, index);
}

void VulkanComputeEncoder::setSampler(const Ref<Sampler>& sampler, uint32_t index) {
  if (ended_) return;
  auto* bound = static_cast<VulkanSampler*>(sampler.get());
  if (bound) recorder_.keep(*bound);
  arguments_.setSampler(bound, index);
}

void VulkanComputeEncoder::setBytes(Bytes bytes, uint32_t index) {
  if (ended_) return;
  const auto [buffer, offset] = recorder_.store(bytes);
  arguments_.setBuffer({buffer, offset}, index);
}

void VulkanComputeEncoder::dispatchThreads(uint32_t gridW, uint32_t gridH, uint32_t, uint32_t) {
  if (ended_ || !pipeline_ || !gridW || !gridH) return;
  const PipelineLayout& layout = pipeline_->layout();
  const StageLayout& stage = *layout.stages[size_t(Stage::Compute)];
  arguments_.prepare(*device_, recorder_, stage);
  const VkDescriptorSet set = arguments_.set();
  if (!stage.bindings.empty() && !set) return;

  recorder_.barrier();
  const VkCommandBuffer commands = recorder_.commands();
  vkCmdBindPipeline(commands, VK_PIPELINE_BIND_POINT_COMPUTE, pipeline_->handle());
  if (!stage.bindings.empty()) {
    const auto offsets = arguments_.offsets();
    vkCmdBindDescriptorSets(commands, VK_PIPELINE_BIND_POINT_COMPUTE, layout.handle, uint32_t(Stage::Compute), 1, &set,
                            uint32_t(offsets.size()), offsets.data());
  }
  const auto groups = [](uint32_t threads, uint32_t perGroup) { return (threads - 1) / perGroup + 1; };
  vkCmdDispatch(commands, groups(gridW, pipeline_->executionWidth()), groups(gridH, pipeline_->groupHeight()), 1);
}

void VulkanComputeEncoder::end() {
  if (ended_) return;
  ended_ = true;
  buffer_->closed();
}

}  // namespace gpu
