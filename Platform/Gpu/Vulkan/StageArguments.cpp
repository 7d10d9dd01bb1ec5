#include "Platform/Gpu/Vulkan/StageArguments.h"

#include <algorithm>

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
    set_ = layout.bindings.empty() ? VkDescriptorSet{} : findSet(device, recorder, layout);
    layout_ = set_ || layout.bindings.empty() ? &layout : nullptr;  // without memory, the next draw tries again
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

VkDescriptorSet StageArguments::findSet(VulkanDevice& device, Recorder& recorder, const StageLayout& layout) const {
  constexpr size_t most = 31 + 128 + 32;
  std::array<DescriptorFacts, most> facts;
  std::array<uint64_t, 1 + 2 * most> key;
  DescriptorFacts* fact = facts.data();
  uint64_t* word = key.data();
  *word++ = reinterpret_cast<uintptr_t>(&layout);
  for (const ShaderBinding& each : layout.bindings) {
    switch (each.kind) {
      case Resource::Uniforms: {
        const auto [buffer, offset] = buffers_[each.index];
        const bool inside = buffer && offset < buffer->capacity();
        const size_t bytes = inside ? std::min<size_t>(each.bytes, buffer->capacity() - offset) : VK_WHOLE_SIZE;
        fact->buffer = {inside ? buffer->handle() : VK_NULL_HANDLE, 0, bytes};
        *word++ = inside ? buffer->id() : 0;
        *word++ = bytes;
        break;
      }
      case Resource::Texture:
      case Resource::StorageTexture: {
        const VulkanTexture* texture = textures_[each.index];
        const bool stored = each.kind == Resource::StorageTexture;
        fact->image = {{},
                       !texture ? VK_NULL_HANDLE
                       : stored ? texture->attachment()
                                : texture->sampled(),
                       VK_IMAGE_LAYOUT_GENERAL};
        *word++ = texture ? texture->id() : 0;
        break;
      }
      case Resource::Sampler: {
        const VulkanSampler* sampler = samplers_[each.index] ? samplers_[each.index] : device.plainSampler();
        const bool nearest = std::any_of(each.samples.begin(), each.samples.end(), [&](uint32_t texture) {
          return textures_[texture] && textures_[texture]->samplesNearestOnly();
        });
        fact->image = {nearest ? sampler->nearest() : sampler->handle(), {}, {}};
        *word++ = sampler->id() * 2 + nearest;
        break;
      }
    }
    ++fact;
  }
  const auto [set, fresh] = recorder.descriptorSets().find({key.data(), word}, layout.set);
  if (fresh) vkUpdateDescriptorSetWithTemplate(device.driver.device, set, layout.update, facts.data());
  return set;
}

}  // namespace gpu
