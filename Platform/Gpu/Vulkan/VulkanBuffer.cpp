#include "Platform/Gpu/Vulkan/VulkanBuffer.h"

#include "Platform/Gpu/Vulkan/VulkanDevice.h"

namespace gpu {

// An attribute may be wider than the last vertex that holds it.
constexpr size_t kPadding = 16;

Ref<VulkanBuffer> VulkanBuffer::make(VulkanDevice& device, size_t length) {
  if (!length || length > SIZE_MAX - kPadding) return nullptr;
  auto buffer = std::make_shared<VulkanBuffer>(device);
  buffer->length_ = length;
  buffer->capacity_ = length + kPadding;
  const VkDevice vulkan = device.driver.device;
  const VkBufferCreateInfo info{.sType = VK_STRUCTURE_TYPE_BUFFER_CREATE_INFO,
                                .size = buffer->capacity_,
                                .usage = VK_BUFFER_USAGE_UNIFORM_BUFFER_BIT | VK_BUFFER_USAGE_VERTEX_BUFFER_BIT |
                                         VK_BUFFER_USAGE_INDEX_BUFFER_BIT | VK_BUFFER_USAGE_TRANSFER_SRC_BIT |
                                         VK_BUFFER_USAGE_TRANSFER_DST_BIT};
  if (vkCreateBuffer(vulkan, &info, nullptr, &buffer->handle_) != VK_SUCCESS) return nullptr;
  VkMemoryRequirements needs;
  vkGetBufferMemoryRequirements(vulkan, buffer->handle_, &needs);
  buffer->memory_ = device.memory.forBuffer(needs);
  if (!buffer->memory_) return nullptr;
  if (vkBindBufferMemory(vulkan, buffer->handle_, buffer->memory_.memory(), buffer->memory_.offset()) != VK_SUCCESS)
    return nullptr;
  return buffer;
}

VulkanBuffer::~VulkanBuffer() {
  if (handle_) vkDestroyBuffer(device_.driver.device, handle_, nullptr);
}

void VulkanBuffer::setLabel(std::string_view text) {
  Labelled::setLabel(text);
  device_.driver.name(VK_OBJECT_TYPE_BUFFER, reinterpret_cast<uint64_t>(handle_), text);
}

}  // namespace gpu
