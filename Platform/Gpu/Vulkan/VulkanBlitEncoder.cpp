#include "Platform/Gpu/Vulkan/VulkanBlitEncoder.h"

#include <algorithm>

#include "Platform/Gpu/Vulkan/VulkanDevice.h"
#include "Platform/Gpu/Vulkan/VulkanTexture.h"

namespace gpu {
namespace {

VkOffset3D cornerOf(const VkExtent3D& extent) {
  return {int32_t(extent.width), int32_t(extent.height), int32_t(extent.depth)};
}

}  // namespace

void copyTexture(Recorder& recorder, const VulkanTexture& from, const VulkanTexture& to, uint32_t levels) {
  std::array<VkImageCopy2, 16> regions;
  levels = std::min(levels, uint32_t(regions.size()));
  for (uint32_t level = 0; level < levels; ++level) {
    const VkExtent3D source = from.extent(level), target = to.extent(level);
    regions[level] = {.sType = VK_STRUCTURE_TYPE_IMAGE_COPY_2,
                      .srcSubresource = {from.aspect(), level, 0, 1},
                      .dstSubresource = {to.aspect(), level, 0, 1},
                      .extent = {std::min(source.width, target.width), std::min(source.height, target.height),
                                 std::min(source.depth, target.depth)}};
  }
  const VkCopyImageInfo2 info{.sType = VK_STRUCTURE_TYPE_COPY_IMAGE_INFO_2,
                              .srcImage = from.image(),
                              .srcImageLayout = VK_IMAGE_LAYOUT_GENERAL,
                              .dstImage = to.image(),
                              .dstImageLayout = VK_IMAGE_LAYOUT_GENERAL,
                              .regionCount = levels,
                              .pRegions = regions.data()};
  vkCmdCopyImage2(recorder.commands(), &info);
}

VulkanBlitEncoder::VulkanBlitEncoder(Ref<VulkanCommandBuffer> buffer)
    : device_(buffer->device().shared_from_this()), buffer_(std::move(buffer)), recorder_(buffer_->recorder()) {
  buffer_->opened(*this);
}

void VulkanBlitEncoder::setLabel(std::string_view text) {
  if (!ended_) device_->driver.mark(recorder_.commands(), text);
}

void VulkanBlitEncoder::copy(const Ref<Texture>& from, const Ref<Texture>& to) {
  if (ended_ || !from || !to || from == to) return;
  auto &source = static_cast<VulkanTexture&>(*from), &target = static_cast<VulkanTexture&>(*to);
  if (source.format() != target.format() || source.desc().samples != target.desc().samples) return;
  recorder_.keep(source);
  recorder_.keep(target);
  recorder_.barrier();
  copyTexture(recorder_, source, target, 1);
}

void VulkanBlitEncoder::generateMipmaps(const Ref<Texture>& of) {
  if (ended_ || !of) return;
  auto& texture = static_cast<VulkanTexture&>(*of);
  constexpr VkFormatFeatureFlags needed = VK_FORMAT_FEATURE_BLIT_SRC_BIT | VK_FORMAT_FEATURE_BLIT_DST_BIT;
  if ((device_->driver.features(texture.format()) & needed) != needed) return;
  recorder_.keep(texture);
  const bool depth = texture.aspect() & VK_IMAGE_ASPECT_DEPTH_BIT;  // never blended, even by cards that filter it
  for (uint32_t level = 1; level < texture.desc().levels; ++level) {
    recorder_.barrier();
    const VkImageBlit2 region{.sType = VK_STRUCTURE_TYPE_IMAGE_BLIT_2,
                              .srcSubresource = {texture.aspect(), level - 1, 0, 1},
                              .srcOffsets = {{}, cornerOf(texture.extent(level - 1))},
                              .dstSubresource = {texture.aspect(), level, 0, 1},
                              .dstOffsets = {{}, cornerOf(texture.extent(level))}};
    const VkBlitImageInfo2 info{.sType = VK_STRUCTURE_TYPE_BLIT_IMAGE_INFO_2,
                                .srcImage = texture.image(),
                                .srcImageLayout = VK_IMAGE_LAYOUT_GENERAL,
                                .dstImage = texture.image(),
                                .dstImageLayout = VK_IMAGE_LAYOUT_GENERAL,
                                .regionCount = 1,
                                .pRegions = &region,
                                .filter = depth || texture.samplesNearestOnly() ? VK_FILTER_NEAREST : VK_FILTER_LINEAR};
    vkCmdBlitImage2(recorder_.commands(), &info);
  }
}

void VulkanBlitEncoder::end() {
  if (ended_) return;
  ended_ = true;
  buffer_->closed();
}

}  // namespace gpu
