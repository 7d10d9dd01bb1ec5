#include "Platform/Gpu/Vulkan/StageArguments.h"

#include "Platform/Gpu/Vulkan/VulkanBuffer.h"
#include "Platform/Gpu/Vulkan/VulkanDevice.h"
#include "Platform/Gpu/Vulkan/VulkanSampler.h"
#include "Platform/Gpu/Vulkan/VulkanTexture.h"

namespace gpu {

bool StageArguments::setBuffer(BoundBuffer bound, uint32_t index) {
  if (index >= buffers_.size() || buffers_[index] == bound) return false;
  (buffers_[index].buffer == bound.buffer ? movedBuffers_ : newBuffers_) |= 1u << index;
  buffers_[index] = bound;
  return true;
}

void StageArguments::setTexture(VulkanTexture* texture, uint32_t index) {
  if (index >= textures_.size() || textures_[index] == texture) return;
  textures_[index] = texture;
  newPictures_ = true;
}

void StageArguments::setSampler(VulkanSampler* sampler, uint32_t index) {
  if (index >= samplers_.size() || samplers_[index] == sampler) return;
  samplers_[index] = sampler;
  newPictures_ = true;
}

bool StageArguments::prepare(VulkanDevice& device, Recorder& recorder, const StageLayout& layout) {
  const bool moved = movedBuffers_ & layout.buffers;
  const bool stale = layout_ != &layout || newPictures_ || (newBuffers_ & layout.buffers);
  if (!moved && !stale) return false;
  const bool wasCutShort = cutShort_;
  cutShort_ = collectOffsets(layout);
  if (stale || cutShort_ || wasCutShort) {
    set_ = recorder.descriptorSet(layout.set);
    if (set_ && !layout.bindings.empty()) write(device, layout);
    layout_ = &layout;
  }
  movedBuffers_ = newBuffers_ = 0;
  newPictures_ = false;
  return true;
}

bool StageArguments::collectOffsets(const StageLayout& layout) {
  bool cutShort = false;
  offsetCount_ = 0;
  for (const ShaderBinding& each : layout.bindings) {
    if (each.kind != Resource::Uniforms) break;
    const auto [buffer, offset] = buffers_[each.index];
    const bool inside = buffer && offset < buffer->capacity();
    offsets_[offsetCount_++] = inside ? uint32_t(offset) : 0;
    if (buffer && offset + each.bytes > buffer->capacity()) cutShort = true;
  }
  return cutShort;
}

void StageArguments::write(VulkanDevice& device, const StageLayout& layout) {
  std::array<DescriptorFacts, 31 + 128 + 32> facts;
  DescriptorFacts* next = facts.data();
  for (const ShaderBinding& each : layout.bindings) {
    switch (each.kind) {
      case Resource::Uniforms: {
        const auto [buffer, offset] = buffers_[each.index];
        if (buffer && offset < buffer->capacity()) {
          next->buffer = {buffer->handle(), 0, std::min<size_t>(each.bytes, buffer->capacity() - offset)};
        } else {
          next->buffer = {{}, 0, VK_WHOLE_SIZE};
        }
        break;
      }
      case Resource::Texture: {
        const VulkanTexture* texture = textures_[each.index];
        next->image = {{}, texture ? texture->sampled() : VK_NULL_HANDLE, VK_IMAGE_LAYOUT_GENERAL};
        break;
      }
      case Resource::StorageTexture: {
        const VulkanTexture* texture = textures_[each.index];
        next->image = {{}, texture ? texture->attachment() : VK_NULL_HANDLE, VK_IMAGE_LAYOUT_GENERAL};
        break;
      }
      case Resource::Sampler: {
        const VulkanSampler* sampler = samplers_[each.index] ? samplers_[each.index] : device.plainSampler();
        bool nearest = false;
        for (const uint32_t texture : each.samples)
          if (textures_[texture] && textures_[texture]->samplesNearestOnly()) nearest = true;
        next->image = {nearest ? sampler->nearest() : sampler->handle(), {}, {}};
        break;
      }
    }
    ++next;
  }
  vkUpdateDescriptorSetWithTemplate(device.driver.device, set_, layout.update, facts.data());
}

}  // namespace gpu
