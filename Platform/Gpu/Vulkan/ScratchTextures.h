// Room for copies that last for one pass. All work runs in one order with barriers between its passes, so every thread
// and every frame uses the same texture of a kind.
#pragma once
#include <mutex>
#include <vector>

#include "Platform/Gpu/Vulkan/VulkanTexture.h"

namespace gpu {

// Any thread.
class ScratchTextures {
 public:
  explicit ScratchTextures(VulkanDevice& device) : device_(device) {}

  Ref<VulkanTexture> find(const TextureDesc&);  // for the recording to keep; none when there is no memory
  void recordingEnded();                        // what many recordings did without goes

 private:
  struct Scratch {
    Ref<VulkanTexture> texture;
    uint64_t lastUse = 0;
  };

  VulkanDevice& device_;
  std::mutex mutex_;
  std::vector<Scratch> all_;
  uint64_t recordings_ = 0;
};

}  // namespace gpu
