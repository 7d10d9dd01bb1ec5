// An image that stays in the layout GENERAL all its life, so that nobody has to remember what it was last used for.
#pragma once
#include "Platform/Gpu/Vulkan/Formats.h"
#include "Platform/Gpu/Vulkan/Memory.h"
#include "Platform/Gpu/Vulkan/Object.h"

namespace gpu {

class VulkanDevice;
class Recorder;

class VulkanTexture final : public Labelled<Texture>, public Recordable {
 public:
  static Ref<VulkanTexture> make(VulkanDevice&, const TextureDesc&);
  VulkanTexture(VulkanDevice& device, const TextureDesc& desc) : device_(device), desc_(desc) {}
  ~VulkanTexture() override;

  const TextureDesc& desc() const override { return desc_; }
  uint64_t allocatedBytes() const override { return allocated_; }
  void write(const Region&, uint32_t level, const void*, size_t rowBytes, size_t sliceBytes) override;
  bool read(const Region&, uint32_t level, void*, size_t rowBytes, size_t sliceBytes) const override;
  void setLabel(std::string_view) override;

  VkImage image() const { return image_; }
  VkFormat format() const { return format_; }
  VkImageAspectFlags aspect() const { return aspectOf(facts_); }
  VkImageView sampled() const { return sampled_; }        // all levels
  VkImageView attachment() const { return attachment_; }  // level 0
  bool samplesNearestOnly() const { return nearestOnly_; }
  VkExtent3D extent(uint32_t level) const;

 private:
  bool makeImage();
  bool makeViews();
  void writeBand(const Region&, uint32_t level, const void*, size_t rowBytes, size_t sliceBytes);
  bool holds(const Region&, uint32_t level) const;

  VulkanDevice& device_;
  const TextureDesc desc_;
  FormatFacts facts_;
  VkFormat format_{};
  bool halves_ = false;  // signed 16-bit integers for the CPU, half floats in the image
  bool nearestOnly_ = false;
  VkImage image_{};
  VkImageView sampled_{}, attachment_{};
  MemoryPiece memory_;
  uint64_t allocated_ = 0;
};

}  // namespace gpu
