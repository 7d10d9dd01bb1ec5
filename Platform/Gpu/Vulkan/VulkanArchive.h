// Pipelines on disk: which ones were collected, and what the driver wants to remember of them. A file is of use only to
// the card and driver that wrote it, and only whole; anything else is refused.
#pragma once
#include <atomic>
#include <set>

#include "Platform/Gpu/Pipeline.h"
#include "Platform/Gpu/Vulkan/Driver.h"
#include "Platform/Gpu/Vulkan/Object.h"

namespace gpu {

class VulkanDevice;

class VulkanArchive final : public Labelled<Archive> {
 public:
  // An empty path makes an empty archive.
  static Ref<VulkanArchive> make(VulkanDevice&, const std::string& path, std::string& error);
  explicit VulkanArchive(VulkanDevice& device) : device_(device) {}
  ~VulkanArchive() override;

  bool add(const RenderPipelineDesc&, std::string& error) override;
  bool save(const std::string& path, std::string& error) override;
  uint64_t hits() const override { return hits_; }

  VkPipelineCache cache() const { return cache_; }
  void countHit(uint64_t content) { hits_ += known_.contains(content); }

 private:
  std::string driverMemory() const;

  VulkanDevice& device_;
  std::set<uint64_t> known_;
  VkPipelineCache cache_{};
  std::atomic<uint64_t> hits_{0};
  bool driverRemembers_ = true;
};

}  // namespace gpu
