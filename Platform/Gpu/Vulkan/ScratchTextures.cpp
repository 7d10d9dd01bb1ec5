#include "Platform/Gpu/Vulkan/ScratchTextures.h"

namespace gpu {

constexpr uint64_t kLongestRest = 100;  // recordings: a few seconds of a moving wallpaper

Ref<VulkanTexture> ScratchTextures::find(const TextureDesc& desc) {
  std::lock_guard lock(mutex_);
  for (Scratch& each : all_) {
    if (each.texture->desc() != desc) continue;
    each.lastUse = recordings_;
    return each.texture;
  }
  auto texture = VulkanTexture::make(device_, desc);
  if (texture) all_.push_back({texture, recordings_});
  return texture;
}

void ScratchTextures::recordingEnded() {
  std::lock_guard lock(mutex_);
  ++recordings_;
  std::erase_if(all_, [&](const Scratch& each) { return recordings_ - each.lastUse > kLongestRest; });
}

}  // namespace gpu
