// GPU memory in small pieces: drivers allow few allocations, and make each one slowly.
#pragma once
#include <initializer_list>
#include <map>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "Platform/Gpu/Vulkan/Driver.h"

namespace gpu {

class MemoryPools;
struct MemoryBlock;

// A piece of a block, given back when it goes. The pools outlive it.
class MemoryPiece {
 public:
  MemoryPiece() = default;
  MemoryPiece(MemoryPools* pools, MemoryBlock* block, VkDeviceSize offset, VkDeviceSize size)
      : pools_(pools), block_(block), offset_(offset), size_(size) {}
  MemoryPiece(MemoryPiece&& other) noexcept { swap(other); }
  MemoryPiece& operator=(MemoryPiece&& other) noexcept {
    MemoryPiece(std::move(other)).swap(*this);
    return *this;
  }
  ~MemoryPiece();

  explicit operator bool() const { return block_; }
  VkDeviceMemory memory() const;
  VkDeviceSize offset() const { return offset_; }
  std::byte* bytes() const;  // null for memory that only the GPU sees

 private:
  void swap(MemoryPiece& other) noexcept {
    std::swap(pools_, other.pools_);
    std::swap(block_, other.block_);
    std::swap(offset_, other.offset_);
    std::swap(size_, other.size_);
  }

  MemoryPools* pools_ = nullptr;
  MemoryBlock* block_ = nullptr;
  VkDeviceSize offset_ = 0, size_ = 0;
};

// Any thread.
class MemoryPools {
 public:
  explicit MemoryPools(const Driver&);
  ~MemoryPools();

  MemoryPiece forImage(const VkMemoryRequirements&);
  MemoryPiece forBuffer(const VkMemoryRequirements&);  // mapped for good, and quick to read back

 private:
  friend class MemoryPiece;
  // From the first type of memory that has a wish's properties, and room; the wishes are listed from best to least.
  MemoryPiece allocate(const VkMemoryRequirements&, bool image, std::initializer_list<VkMemoryPropertyFlags> wishes);
  MemoryPiece allocateFrom(uint32_t type, const VkMemoryRequirements&, bool image);
  MemoryBlock* addBlock(VkDeviceSize size, uint32_t type, bool image);
  void free(MemoryBlock*, VkDeviceSize offset, VkDeviceSize size);

  const Driver& driver_;
  std::mutex mutex_;
  std::vector<std::unique_ptr<MemoryBlock>> blocks_;
};

}  // namespace gpu
