#pragma once
#include "Platform/Gpu/Vulkan/Driver.h"
#include "Platform/Gpu/Vulkan/Object.h"

namespace gpu {

class VulkanDevice;

class VulkanSampler final : public Labelled<Sampler>, public Recordable {
 public:
  static Ref<VulkanSampler> make(VulkanDevice&, const SamplerDesc&);
  explicit VulkanSampler(VulkanDevice& device) : device_(device) {}
  ~VulkanSampler() override;

  VkSampler handle() const { return handle_; }
  // For textures that the card cannot filter.
  VkSampler nearest() const { return nearest_ ? nearest_ : handle_; }

 private:
  VulkanDevice& device_;
  VkSampler handle_{}, nearest_{};
};

}  // namespace gpu
