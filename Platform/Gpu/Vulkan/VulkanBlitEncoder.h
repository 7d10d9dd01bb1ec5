#pragma once
#include "Platform/Gpu/Vulkan/VulkanCommandBuffer.h"

namespace gpu {

class VulkanTexture;

// The first levels of equal textures, with nothing said about what runs before or after.
void copyTexture(Recorder&, const VulkanTexture& from, const VulkanTexture& to, uint32_t levels);

class VulkanBlitEncoder final : public BlitEncoder, private OpenEncoder {
 public:
  explicit VulkanBlitEncoder(Ref<VulkanCommandBuffer>);
  ~VulkanBlitEncoder() override { end(); }

  void setLabel(std::string_view) override;
  void copy(const Ref<Texture>& from, const Ref<Texture>& to) override;
  void generateMipmaps(const Ref<Texture>&) override;
  void optimizeForGpu(const Ref<Texture>&) override {}  // pictures lie in the GPU's own order from the start
  void synchronize(const Ref<Texture>&) override {}     // Texture::read sees everything committed
  void end() override;

 private:
  void finish() override { end(); }

  const Ref<VulkanDevice> device_;
  const Ref<VulkanCommandBuffer> buffer_;
  Recorder& recorder_;
  bool ended_ = false;
};

}  // namespace gpu
