// Descriptor sets by what they hold. A frame that binds what the frame before it bound finds all its sets ready.
#pragma once
#include <vulkan/vulkan.h>

#include <cstdint>
#include <span>
#include <vector>

namespace gpu {

// Owned by a recorder. Keys are made of object ids, which are never used twice: a set whose texture is gone is never
// found again, and goes when room is made.
class DescriptorSets {
 public:
  explicit DescriptorSets(VkDevice device) : device_(device) {}
  ~DescriptorSets();

  struct Found {
    VkDescriptorSet set{};  // null when the driver has no memory
    bool fresh = false;     // still to be written
  };
  Found find(std::span<const uint64_t> key, VkDescriptorSetLayout);

  void makeRoom();  // while no work uses the sets

 private:
  struct Entry {
    uint64_t hash = 0;
    uint32_t keyStart = 0, keyLength = 0;
    VkDescriptorSet set{};
  };

  VkDescriptorSet allocate(VkDescriptorSetLayout);
  void grow();
  void insert(const Entry&);

  const VkDevice device_;
  std::vector<Entry> entries_;  // a hash table whose size is a power of two, never more than half full
  size_t used_ = 0;
  std::vector<uint64_t> keys_;
  std::vector<VkDescriptorPool> pools_;
  size_t pool_ = 0;
};

}  // namespace gpu
