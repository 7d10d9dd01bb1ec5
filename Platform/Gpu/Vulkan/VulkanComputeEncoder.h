#pragma once
#include "Platform/Gpu/Vulkan/StageArguments.h"
#include "Platform/Gpu/Vulkan/VulkanCommandBuffer.h"

namespace gpu {

class VulkanComputePipeline;

class VulkanComputeEncoder final : public ComputeEncoder, private OpenEncoder {
 public:
  explicit VulkanComputeEncoder(Ref<VulkanCommandBuffer>);
  ~VulkanComputeEncoder() override { end(); }

  void setLabel(std::string_view) override;
  void setPipeline(const Ref<ComputePipeline>&) override;
  void setTexture(const Ref<Texture>&, uint32_t index) override;
  void setSampler(const Ref<Sampler>&, uint32_t index) override;
  void setBytes(Bytes, uint32_t index) override;
  void dispatchThreads(uint32_t gridW, uint32_t gridH, uint32_t groupW, uint32_t groupH) override;
  void end() override;

 private:
  void finish() override { end(); }

  const Ref<VulkanDevice> device_;
  const Ref<VulkanCommandBuffer> buffer_;
  Recorder& recorder_;
  VulkanComputePipeline* pipeline_ = nullptr;
  StageArguments arguments_;
  bool ended_ = false;
};

}  // namespace gpu
