#pragma once
#include "Platform/Gpu/Vulkan/Memory.h"
#include "Platform/Gpu/Vulkan/Object.h"

namespace gpu {

class VulkanDevice;

class VulkanBuffer final : public Labelled<Buffer>, public Recordable {
 public:
  static Ref<VulkanBuffer> make(VulkanDevice&, size_t length);
  explicit VulkanBuffer(VulkanDevice& device) : device_(device) {}
  ~VulkanBuffer() override;

  std::byte* contents() override { return memory_.bytes(); }
  size_t length() const override { return length_; }
  void setLabel(std::string_view) override;

  VkBuffer handle() const { return handle_; }
  size_t capacity() const { return capacity_; }  // a little more than the length

 private:
  VulkanDevice& device_;
  VkBuffer handle_{};
  MemoryPiece memory_;
  size_t length_ = 0, capacity_ = 0;
};

}  // namespace gpu
