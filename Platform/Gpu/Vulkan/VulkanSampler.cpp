#include "Platform/Gpu/Vulkan/VulkanSampler.h"

#include <algorithm>

#include "Platform/Gpu/Vulkan/Formats.h"
#include "Platform/Gpu/Vulkan/VulkanDevice.h"

namespace gpu {

Ref<VulkanSampler> VulkanSampler::make(VulkanDevice& device, const SamplerDesc& desc) {
  const Driver& driver = device.driver;
  const auto filter = [](bool linear) { return linear ? VK_FILTER_LINEAR : VK_FILTER_NEAREST; };
  const float anisotropy = std::min(float(desc.anisotropy), driver.properties.limits.maxSamplerAnisotropy);
  VkSamplerCreateInfo info{
      .sType = VK_STRUCTURE_TYPE_SAMPLER_CREATE_INFO,
      .magFilter = filter(desc.magLinear),
      .minFilter = filter(desc.minLinear),
      .mipmapMode = desc.mipmapped && desc.mipLinear ? VK_SAMPLER_MIPMAP_MODE_LINEAR : VK_SAMPLER_MIPMAP_MODE_NEAREST,
      .addressModeU = toVulkan(desc.s),
      .addressModeV = toVulkan(desc.t),
      .addressModeW = toVulkan(desc.r),
      // Rounding to a level would blur what is hardly made smaller: this reads each down to half its size, and a little
      // further, so that exactly half is no matter of luck.
      .mipLodBias = desc.mipmapped && desc.minLinear && !desc.mipLinear ? -0.6f : 0.0f,
      .anisotropyEnable = driver.anisotropy && anisotropy > 1,
      .maxAnisotropy = std::max(anisotropy, 1.0f),
      .compareEnable = desc.compareGreater,
      .compareOp = VK_COMPARE_OP_GREATER,
      // A quarter level still reads level 0, and lets the card tell shrinking from growing.
      .maxLod = desc.mipmapped ? VK_LOD_CLAMP_NONE : 0.25f,
      .borderColor = VK_BORDER_COLOR_FLOAT_TRANSPARENT_BLACK,
  };
  auto sampler = std::make_shared<VulkanSampler>(device);
  if (vkCreateSampler(driver.device, &info, nullptr, &sampler->handle_) != VK_SUCCESS) return nullptr;

  const bool linear = desc.magLinear || desc.minLinear || info.mipmapMode == VK_SAMPLER_MIPMAP_MODE_LINEAR;
  if (linear && !desc.compareGreater) {
    info.magFilter = info.minFilter = VK_FILTER_NEAREST;
    info.mipmapMode = VK_SAMPLER_MIPMAP_MODE_NEAREST;
    info.anisotropyEnable = VK_FALSE;
    if (vkCreateSampler(driver.device, &info, nullptr, &sampler->nearest_) != VK_SUCCESS) return nullptr;
  }
  return sampler;
}

VulkanSampler::~VulkanSampler() {
  if (nearest_) vkDestroySampler(device_.driver.device, nearest_, nullptr);
  if (handle_) vkDestroySampler(device_.driver.device, handle_, nullptr);
}

}  // namespace gpu
