#include "Platform/Gpu/Vulkan/DescriptorSets.h"

#include <algorithm>
#include <utility>

namespace gpu {
namespace {

constexpr uint32_t kSetsPerPool = 512;
constexpr size_t kMostSets = 2048;

VkDescriptorPool makePool(VkDevice device) {
  const VkDescriptorPoolSize sizes[] = {{VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER_DYNAMIC, kSetsPerPool * 2},
                                        {VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE, kSetsPerPool * 6},
                                        {VK_DESCRIPTOR_TYPE_SAMPLER, kSetsPerPool * 6},
                                        {VK_DESCRIPTOR_TYPE_STORAGE_IMAGE, kSetsPerPool}};
  const VkDescriptorPoolCreateInfo info{.sType = VK_STRUCTURE_TYPE_DESCRIPTOR_POOL_CREATE_INFO,
                                        .maxSets = kSetsPerPool,
                                        .poolSizeCount = std::size(sizes),
                                        .pPoolSizes = sizes};
  VkDescriptorPool pool{};
  vkCreateDescriptorPool(device, &info, nullptr, &pool);
  return pool;
}

uint64_t hashOf(std::span<const uint64_t> key) {
  uint64_t hash = 0x9e3779b97f4a7c15;
  for (const uint64_t word : key) {
    hash = (hash ^ word) * 0xd6e8feb86659fd93;
    hash ^= hash >> 32;
  }
  return hash;
}

}  // namespace

DescriptorSets::~DescriptorSets() {
  for (const VkDescriptorPool pool : pools_) vkDestroyDescriptorPool(device_, pool, nullptr);
}

DescriptorSets::Found DescriptorSets::find(std::span<const uint64_t> key, VkDescriptorSetLayout layout) {
  if (entries_.size() < 2 * (used_ + 1)) grow();
  const uint64_t hash = hashOf(key);
  for (size_t at = hash & (entries_.size() - 1); entries_[at].set; at = (at + 1) & (entries_.size() - 1)) {
    const Entry& entry = entries_[at];
    if (entry.hash == hash && entry.keyLength == key.size() &&
        std::equal(key.begin(), key.end(), keys_.begin() + entry.keyStart))
      return {entry.set, false};
  }
  const Entry entry{hash, uint32_t(keys_.size()), uint32_t(key.size()), allocate(layout)};
  if (!entry.set) return {};
  keys_.insert(keys_.end(), key.begin(), key.end());
  insert(entry);
  ++used_;
  return {entry.set, true};
}

void DescriptorSets::insert(const Entry& entry) {
  size_t at = entry.hash & (entries_.size() - 1);
  while (entries_[at].set) at = (at + 1) & (entries_.size() - 1);
  entries_[at] = entry;
}

void DescriptorSets::grow() {
  const auto old = std::exchange(entries_, std::vector<Entry>(std::max<size_t>(64, entries_.size() * 2)));
  for (const Entry& entry : old)
    if (entry.set) insert(entry);
}

VkDescriptorSet DescriptorSets::allocate(VkDescriptorSetLayout layout) {
  VkDescriptorSetAllocateInfo info{
      .sType = VK_STRUCTURE_TYPE_DESCRIPTOR_SET_ALLOCATE_INFO, .descriptorSetCount = 1, .pSetLayouts = &layout};
  for (;; ++pool_) {
    const bool fresh = pool_ == pools_.size();
    if (fresh) {
      const VkDescriptorPool pool = makePool(device_);
      if (!pool) return {};
      pools_.push_back(pool);
    }
    info.descriptorPool = pools_[pool_];
    VkDescriptorSet set{};
    if (vkAllocateDescriptorSets(device_, &info, &set) == VK_SUCCESS) return set;
    if (fresh) return {};  // not even an empty pool holds it
  }
}

void DescriptorSets::makeRoom() {
  if (used_ <= kMostSets) return;
  for (const VkDescriptorPool pool : pools_) vkResetDescriptorPool(device_, pool, 0);
  pool_ = used_ = 0;
  keys_.clear();
  std::fill(entries_.begin(), entries_.end(), Entry());
}

}  // namespace gpu
