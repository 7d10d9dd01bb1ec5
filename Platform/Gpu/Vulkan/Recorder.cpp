#include "Platform/Gpu/Vulkan/Recorder.h"

#include <cstring>

#include "Platform/Gpu/Vulkan/VulkanBuffer.h"
#include "Platform/Gpu/Vulkan/VulkanDevice.h"

namespace gpu {
namespace {

constexpr size_t kChunkBytes = 64 << 10, kSliceAlignment = 256;

}  // namespace

Recorder::Recorder(VulkanDevice& device) : device_(device), descriptorSets_(device.driver.device) {}

std::unique_ptr<Recorder> Recorder::make(VulkanDevice& device) {
  std::unique_ptr<Recorder> recorder(new Recorder(device));
  const VkCommandPoolCreateInfo pool{.sType = VK_STRUCTURE_TYPE_COMMAND_POOL_CREATE_INFO,
                                     .flags = VK_COMMAND_POOL_CREATE_TRANSIENT_BIT,
                                     .queueFamilyIndex = device.driver.family};
  if (vkCreateCommandPool(device.driver.device, &pool, nullptr, &recorder->pool_) != VK_SUCCESS) return nullptr;
  const VkCommandBufferAllocateInfo info{.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_ALLOCATE_INFO,
                                         .commandPool = recorder->pool_,
                                         .level = VK_COMMAND_BUFFER_LEVEL_PRIMARY,
                                         .commandBufferCount = 1};
  if (vkAllocateCommandBuffers(device.driver.device, &info, &recorder->commands_) != VK_SUCCESS) return nullptr;
  return recorder;
}

Recorder::~Recorder() {
  const VkDevice device = device_.driver.device;
  if (pool_) vkDestroyCommandPool(device, pool_, nullptr);
}

bool Recorder::begin() {
  static std::atomic<uint64_t> recordings{0};
  recording_ = ++recordings;
  const VkCommandBufferBeginInfo info{.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_BEGIN_INFO,
                                      .flags = VK_COMMAND_BUFFER_USAGE_ONE_TIME_SUBMIT_BIT};
  return vkBeginCommandBuffer(commands_, &info) == VK_SUCCESS;
}

bool Recorder::end() { return vkEndCommandBuffer(commands_) == VK_SUCCESS; }

void Recorder::reset() {
  if (!device_.lost()) vkResetCommandPool(device_.driver.device, pool_, 0);  // else the work never ends
  descriptorSets_.makeRoom();
  chunk_ = chunkUsed_ = 0;
  passes_.clear();
  untouched_ = false;
  kept_.clear();
}

void Recorder::barrier() {
  if (untouched_) return;
  const VkMemoryBarrier2 everything{.sType = VK_STRUCTURE_TYPE_MEMORY_BARRIER_2,
                                    .srcStageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT,
                                    .srcAccessMask = VK_ACCESS_2_MEMORY_WRITE_BIT,
                                    .dstStageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT,
                                    .dstAccessMask = VK_ACCESS_2_MEMORY_READ_BIT | VK_ACCESS_2_MEMORY_WRITE_BIT};
  const VkDependencyInfo info{
      .sType = VK_STRUCTURE_TYPE_DEPENDENCY_INFO, .memoryBarrierCount = 1, .pMemoryBarriers = &everything};
  vkCmdPipelineBarrier2(commands_, &info);
  untouched_ = true;
}

Recorder::Slice Recorder::store(Bytes bytes) {
  const size_t size = (bytes.size() + kSliceAlignment - 1) / kSliceAlignment * kSliceAlignment;
  while (chunk_ < chunks_.size() && chunkUsed_ + size > chunks_[chunk_]->length()) {
    ++chunk_;
    chunkUsed_ = 0;
  }
  if (chunk_ == chunks_.size()) {
    auto chunk = VulkanBuffer::make(device_, std::max(kChunkBytes, size));
    if (!chunk) return {};
    chunks_.push_back(std::move(chunk));
  }
  const Slice slice{chunks_[chunk_].get(), chunkUsed_};
  std::byte* target = slice.buffer->contents() + slice.offset;
  std::memcpy(target, bytes.data(), bytes.size());
  std::memset(target + bytes.size(), 0, size - bytes.size());
  chunkUsed_ += size;
  return slice;
}

}  // namespace gpu
