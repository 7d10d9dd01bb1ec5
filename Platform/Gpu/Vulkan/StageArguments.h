// What is bound for one shader stage. Drawing asks it for a descriptor set; while only offsets into the same buffers
// change, the answer is the same set with other offsets.
#pragma once
#include <array>

#include "Platform/Gpu/Vulkan/ArgumentLayouts.h"
#include "Platform/Gpu/Vulkan/Recorder.h"

namespace gpu {

class VulkanBuffer;
class VulkanTexture;
class VulkanSampler;

class StageArguments {
 public:
  struct BoundBuffer {
    VulkanBuffer* buffer = nullptr;
    size_t offset = 0;
    bool operator==(const BoundBuffer&) const = default;
  };

  // Indices past the end are ignored. The caller keeps the objects alive.
  bool setBuffer(BoundBuffer, uint32_t index);  // whether that changed anything
  void setTexture(VulkanTexture*, uint32_t index);
  void setSampler(VulkanSampler*, uint32_t index);

  const BoundBuffer& buffer(uint32_t index) const { return buffers_[index]; }

  // Brings set() and offsets() up to date for the layout. Answers whether they have to be bound again.
  bool prepare(VulkanDevice&, Recorder&, const StageLayout&);
  VkDescriptorSet set() const { return set_; }
  std::span<const uint32_t> offsets() const { return {offsets_.data(), offsetCount_}; }

 private:
  bool collectOffsets(const StageLayout&);
  VkDescriptorSet findSet(VulkanDevice&, Recorder&, const StageLayout&) const;

  std::array<BoundBuffer, 31> buffers_{};
  std::array<VulkanTexture*, 128> textures_{};
  std::array<VulkanSampler*, 32> samplers_{};
  uint32_t movedBuffers_ = 0;  // a bit for each buffer whose offset alone has changed
  uint32_t newBuffers_ = 0;
  bool newPictures_ = false;  // a texture or sampler changed

  const StageLayout* layout_ = nullptr;
  VkDescriptorSet set_{};
  std::array<uint32_t, 31> offsets_{};
  uint32_t offsetCount_ = 0;
  bool cutShort_ = false;  // a block reaches past its buffer, so the set holds for these offsets only
};

}  // namespace gpu
