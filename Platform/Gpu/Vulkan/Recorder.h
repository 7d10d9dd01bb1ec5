// Memory and commands of one stretch of GPU work. When the work is done the recorder is used again, so a steady frame
// allocates nothing. One thread at a time.
#pragma once
#include <vector>

#include "Platform/Gpu/Commands.h"
#include "Platform/Gpu/Vulkan/DescriptorSets.h"
#include "Platform/Gpu/Vulkan/Object.h"

#include <vulkan/vulkan.h>

namespace gpu {

class VulkanDevice;
class VulkanBuffer;

class Recorder {
 public:
  static std::unique_ptr<Recorder> make(VulkanDevice&);
  ~Recorder();

  bool begin();
  bool end();
  void reset();  // when the work is done or dropped: lets go of all that it used

  // For recording a command; what follows the next barrier then waits for it.
  VkCommandBuffer commands() {
    untouched_ = false;
    return commands_;
  }
  // All work so far, of earlier submissions too, is finished and visible before what follows.
  void barrier();

  void keep(Recordable& object) {
    if (object.keptBy.load(std::memory_order_relaxed) == recording_) return;
    object.keptBy.store(recording_, std::memory_order_relaxed);
    kept_.push_back(object.shared_from_this());
  }

  struct Slice {
    VulkanBuffer* buffer = nullptr;
    size_t offset = 0;
  };
  Slice store(Bytes);  // a copy that lives as long as the recording

  DescriptorSets& descriptorSets() { return descriptorSets_; }

  std::vector<PassRecord>& passes() { return passes_; }  // what render passes it holds, for reports

 private:
  explicit Recorder(VulkanDevice&);

  VulkanDevice& device_;
  VkCommandPool pool_{};
  VkCommandBuffer commands_{};
  bool untouched_ = false;
  uint64_t recording_ = 0;
  std::vector<Ref<Recordable>> kept_;

  std::vector<Ref<VulkanBuffer>> chunks_;
  size_t chunk_ = 0, chunkUsed_ = 0;

  DescriptorSets descriptorSets_;

  std::vector<PassRecord> passes_;
};

}  // namespace gpu
