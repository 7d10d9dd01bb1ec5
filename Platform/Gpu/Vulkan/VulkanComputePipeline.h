#pragma once
#include "Platform/Gpu/Vulkan/ArgumentLayouts.h"
#include "Platform/Gpu/Vulkan/Object.h"
#include "Platform/Gpu/Vulkan/VulkanLibrary.h"

namespace gpu {

class VulkanDevice;

class VulkanComputePipeline final : public Labelled<ComputePipeline>, public Recordable {
 public:
  static Ref<VulkanComputePipeline> make(VulkanDevice&, const Ref<Function>&, std::string& error);
  explicit VulkanComputePipeline(VulkanDevice& device) : device_(device) {}
  ~VulkanComputePipeline() override;

  uint32_t executionWidth() const override { return groupWidth_; }
  uint32_t maxThreads() const override { return groupWidth_ * groupHeight_; }

  VkPipeline handle() const { return handle_; }
  const PipelineLayout& layout() const { return *layout_; }
  uint32_t groupHeight() const { return groupHeight_; }

 private:
  VulkanDevice& device_;
  VkPipeline handle_{};
  const PipelineLayout* layout_ = nullptr;
  uint32_t groupWidth_ = 1, groupHeight_ = 1;
};

}  // namespace gpu
