#include "Platform/Gpu/Vulkan/Memory.h"

#include <algorithm>

namespace gpu {

struct MemoryBlock {
  VkDeviceMemory memory{};
  std::byte* bytes = nullptr;
  VkDeviceSize size = 0;
  uint32_t type = 0;
  bool image = false;                           // images and buffers must not be neighbours on every card
  std::map<VkDeviceSize, VkDeviceSize> spaces;  // offset to length, never two that touch
};

namespace {

constexpr VkDeviceSize kImageBlock = 32 << 20, kBufferBlock = 4 << 20;

// Other kinds of memory want features or images of their own.
constexpr VkMemoryPropertyFlags kPlainMemory =
    VK_MEMORY_PROPERTY_DEVICE_LOCAL_BIT | VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT | VK_MEMORY_PROPERTY_HOST_COHERENT_BIT |
    VK_MEMORY_PROPERTY_HOST_CACHED_BIT;

}  // namespace

MemoryPiece::~MemoryPiece() {
  if (block_) pools_->free(block_, offset_, size_);
}

VkDeviceMemory MemoryPiece::memory() const { return block_->memory; }
std::byte* MemoryPiece::bytes() const { return block_->bytes ? block_->bytes + offset_ : nullptr; }

MemoryPools::MemoryPools(const Driver& driver) : driver_(driver) {}

MemoryPools::~MemoryPools() {
  for (const auto& block : blocks_) vkFreeMemory(driver_.device, block->memory, nullptr);
}

MemoryPiece MemoryPools::forImage(const VkMemoryRequirements& needs) {
  // When the card is full, the machine's own memory does as well, only slower.
  return allocate(needs, true, {VK_MEMORY_PROPERTY_DEVICE_LOCAL_BIT, 0});
}

MemoryPiece MemoryPools::forBuffer(const VkMemoryRequirements& needs) {
  constexpr VkMemoryPropertyFlags shared = VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT | VK_MEMORY_PROPERTY_HOST_COHERENT_BIT;
  constexpr VkMemoryPropertyFlags cached = shared | VK_MEMORY_PROPERTY_HOST_CACHED_BIT;
  return allocate(needs, false, {cached | VK_MEMORY_PROPERTY_DEVICE_LOCAL_BIT, cached, shared});
}

MemoryPiece MemoryPools::allocate(const VkMemoryRequirements& needs, bool image,
                                  std::initializer_list<VkMemoryPropertyFlags> wishes) {
  for (const VkMemoryPropertyFlags wish : wishes)
    for (uint32_t type = 0; type < driver_.memory.memoryTypeCount; ++type) {
      const VkMemoryPropertyFlags has = driver_.memory.memoryTypes[type].propertyFlags;
      if (!(needs.memoryTypeBits >> type & 1) || (has & wish) != wish || (has & ~kPlainMemory)) continue;
      if (MemoryPiece piece = allocateFrom(type, needs, image)) return piece;
    }
  return {};
}

MemoryPiece MemoryPools::allocateFrom(uint32_t type, const VkMemoryRequirements& needs, bool image) {
  std::lock_guard lock(mutex_);
  // Whole steps of the alignment: a sliver behind each piece would be a space that every later search has to pass.
  const VkDeviceSize size = (needs.size + needs.alignment - 1) / needs.alignment * needs.alignment;
  const auto takeFrom = [&](MemoryBlock& block) -> MemoryPiece {
    for (auto space = block.spaces.begin(); space != block.spaces.end(); ++space) {
      const VkDeviceSize start = space->first, end = start + space->second;
      const VkDeviceSize offset = (start + needs.alignment - 1) / needs.alignment * needs.alignment;
      const VkDeviceSize taken = offset + size;
      if (taken > end) continue;
      block.spaces.erase(space);
      if (offset > start) block.spaces[start] = offset - start;
      if (taken < end) block.spaces[taken] = end - taken;
      return {this, &block, offset, size};
    }
    return {};
  };

  const VkDeviceSize usual = image ? kImageBlock : kBufferBlock;
  if (size <= usual / 2) {
    for (const auto& block : blocks_)
      if (block->type == type && block->image == image)
        if (MemoryPiece piece = takeFrom(*block)) return piece;
    if (MemoryBlock* block = addBlock(usual, type, image)) return takeFrom(*block);
  }
  MemoryBlock* own = addBlock(size, type, image);
  return own ? takeFrom(*own) : MemoryPiece();
}

MemoryBlock* MemoryPools::addBlock(VkDeviceSize size, uint32_t type, bool image) {
  auto block = std::make_unique<MemoryBlock>();
  block->size = size;
  block->type = type;
  block->image = image;
  block->spaces[0] = size;
  const VkMemoryAllocateInfo info{
      .sType = VK_STRUCTURE_TYPE_MEMORY_ALLOCATE_INFO, .allocationSize = size, .memoryTypeIndex = type};
  if (vkAllocateMemory(driver_.device, &info, nullptr, &block->memory) != VK_SUCCESS) return nullptr;
  if (!image) {
    void* bytes = nullptr;
    if (vkMapMemory(driver_.device, block->memory, 0, VK_WHOLE_SIZE, 0, &bytes) != VK_SUCCESS) {
      vkFreeMemory(driver_.device, block->memory, nullptr);
      return nullptr;
    }
    block->bytes = static_cast<std::byte*>(bytes);
  }
  return blocks_.emplace_back(std::move(block)).get();
}

void MemoryPools::free(MemoryBlock* block, VkDeviceSize offset, VkDeviceSize size) {
  std::lock_guard lock(mutex_);
  auto next = block->spaces.upper_bound(offset);
  if (next != block->spaces.end() && next->first == offset + size) {
    size += next->second;
    next = block->spaces.erase(next);
  }
  if (next != block->spaces.begin()) {
    const auto before = std::prev(next);
    if (before->first + before->second == offset) {
      before->second += size;
      offset = before->first;
      size = before->second;
    } else {
      block->spaces[offset] = size;
    }
  } else {
    block->spaces[offset] = size;
  }
  if (size < block->size) return;

  // A few empty blocks stay, so that a picture that comes and goes every second costs no driver call.
  const auto spare = std::count_if(blocks_.begin(), blocks_.end(), [&](const auto& other) {
    return other->type == block->type && other->image == block->image && other->spaces.size() == 1 &&
           other->spaces.begin()->second == other->size;
  });
  const bool usual = block->size == (block->image ? kImageBlock : kBufferBlock);
  if (usual && spare <= (block->image ? 1 : 3)) return;
  vkFreeMemory(driver_.device, block->memory, nullptr);
  std::erase_if(blocks_, [&](const auto& each) { return each.get() == block; });
}

}  // namespace gpu
