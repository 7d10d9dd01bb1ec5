#include "Platform/Gpu/Vulkan/VulkanTexture.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "Platform/Gpu/Vulkan/HalfFloats.h"
#include "Platform/Gpu/Vulkan/VulkanBuffer.h"
#include "Platform/Gpu/Vulkan/VulkanDevice.h"

namespace gpu {
namespace {

constexpr size_t kBandBytes = 1 << 20;

VkImageUsageFlags usageOf(const TextureDesc& desc, const FormatFacts& facts) {
  VkImageUsageFlags usage =
      VK_IMAGE_USAGE_TRANSFER_SRC_BIT | VK_IMAGE_USAGE_TRANSFER_DST_BIT | VK_IMAGE_USAGE_SAMPLED_BIT;
  if (desc.usage & Write) usage |= VK_IMAGE_USAGE_STORAGE_BIT;
  if (desc.usage & Target)
    usage |= facts.depth ? VK_IMAGE_USAGE_DEPTH_STENCIL_ATTACHMENT_BIT : VK_IMAGE_USAGE_COLOR_ATTACHMENT_BIT;
  return usage;
}

bool makesSense(const TextureDesc& desc, uint32_t maxSide) {
  if (desc.format == Format::Invalid || !desc.width || !desc.height || !desc.depth || !desc.levels) return false;
  if (desc.width > maxSide || desc.height > maxSide || desc.depth > 2048) return false;
  if (desc.type == TexType::D2MS ? desc.samples < 2 || desc.levels > 1 : desc.samples != 1) return false;
  if (desc.type == TexType::D3 ? bool(desc.usage & Target) : desc.depth != 1) return false;
  return desc.levels <= uint32_t(std::bit_width(std::max({desc.width, desc.height, desc.depth})));
}

// Rows of texels or blocks, as they lie in the caller's memory and, without gaps, in ours.
struct Rows {
  uint32_t count = 0, slices = 0;
  size_t bytes = 0;

  Rows(const Region& region, const FormatFacts& facts)
      : count((region.height + facts.blockSide - 1) / facts.blockSide),
        slices(region.depth),
        bytes(size_t((region.width + facts.blockSide - 1) / facts.blockSide) * facts.blockBytes) {}

  size_t total() const { return bytes * count * slices; }

  // Calls copy(offset in the caller's memory, offset in ours, bytes) for each stretch without gaps.
  template <class Copy>
  void each(size_t rowBytes, size_t sliceBytes, Copy copy) const {
    if (rowBytes == bytes && (slices == 1 || sliceBytes == bytes * count)) return copy(0, 0, total());
    for (uint32_t slice = 0; slice < slices; ++slice)
      for (uint32_t row = 0; row < count; ++row)
        copy(slice * sliceBytes + row * rowBytes, (size_t(slice) * count + row) * bytes, bytes);
  }
};

VkBufferImageCopy2 copyOf(const Region& region, uint32_t level, VkImageAspectFlags aspect) {
  return {.sType = VK_STRUCTURE_TYPE_BUFFER_IMAGE_COPY_2,
          .imageSubresource = {aspect, level, 0, 1},
          .imageOffset = {int32_t(region.x), int32_t(region.y), int32_t(region.z)},
          .imageExtent = {region.width, region.height, region.depth}};
}

}  // namespace

Ref<VulkanTexture> VulkanTexture::make(VulkanDevice& device, const TextureDesc& desc) {
  if (!makesSense(desc, device.maxTextureSide()) || !device.supportsSamples(desc.samples)) return nullptr;
  auto texture = std::make_shared<VulkanTexture>(device, desc);
  if (!texture->makeImage() || !texture->makeViews()) return nullptr;
  const bool prepared = device.work.prepare(0, [&](Recorder& recorder) {
    recorder.keep(*texture);
    const VkImageMemoryBarrier2 toGeneral{
        .sType = VK_STRUCTURE_TYPE_IMAGE_MEMORY_BARRIER_2,
        .srcStageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT,
        .srcAccessMask = VK_ACCESS_2_MEMORY_WRITE_BIT,
        .dstStageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT,
        .dstAccessMask = VK_ACCESS_2_MEMORY_READ_BIT | VK_ACCESS_2_MEMORY_WRITE_BIT,
        .oldLayout = VK_IMAGE_LAYOUT_UNDEFINED,
        .newLayout = VK_IMAGE_LAYOUT_GENERAL,
        .image = texture->image_,
        .subresourceRange = {device.allAspects(desc.format), 0, VK_REMAINING_MIP_LEVELS, 0, 1}};
    const VkDependencyInfo info{
        .sType = VK_STRUCTURE_TYPE_DEPENDENCY_INFO, .imageMemoryBarrierCount = 1, .pImageMemoryBarriers = &toGeneral};
    vkCmdPipelineBarrier2(recorder.commands(), &info);
  });
  return prepared ? texture : nullptr;
}

bool VulkanTexture::makeImage() {
  const Driver& driver = device_.driver;
  facts_ = factsOf(desc_.format);
  halves_ = (desc_.usage & Target) && replacesTarget(driver, desc_.format);
  format_ = halves_ ? targetFormat(driver, desc_.format) : facts_.vulkan;
  const VkFormatFeatureFlags features = driver.features(format_);
  nearestOnly_ = !(features & VK_FORMAT_FEATURE_SAMPLED_IMAGE_FILTER_LINEAR_BIT);

  const VkImageCreateInfo info{
      .sType = VK_STRUCTURE_TYPE_IMAGE_CREATE_INFO,
      .imageType = desc_.type == TexType::D3 ? VK_IMAGE_TYPE_3D : VK_IMAGE_TYPE_2D,
      .format = format_,
      .extent = {desc_.width, desc_.height, desc_.depth},
      .mipLevels = desc_.levels,
      .arrayLayers = 1,
      .samples = VkSampleCountFlagBits(desc_.samples),
      .tiling = VK_IMAGE_TILING_OPTIMAL,
      .usage = usageOf(desc_, facts_),
  };
  VkImageFormatProperties limits;
  if (vkGetPhysicalDeviceImageFormatProperties(driver.physical, format_, info.imageType, info.tiling, info.usage, 0,
                                               &limits) != VK_SUCCESS ||
      !(limits.sampleCounts & info.samples) || limits.maxExtent.width < desc_.width ||
      limits.maxExtent.height < desc_.height || limits.maxExtent.depth < desc_.depth)
    return false;
  if (vkCreateImage(driver.device, &info, nullptr, &image_) != VK_SUCCESS) return false;
  VkMemoryRequirements needs;
  vkGetImageMemoryRequirements(driver.device, image_, &needs);
  allocated_ = needs.size;
  memory_ = device_.memory.forImage(needs);
  return memory_ && vkBindImageMemory(driver.device, image_, memory_.memory(), memory_.offset()) == VK_SUCCESS;
}

bool VulkanTexture::makeViews() {
  VkImageViewCreateInfo info{.sType = VK_STRUCTURE_TYPE_IMAGE_VIEW_CREATE_INFO,
                             .image = image_,
                             .viewType = desc_.type == TexType::D3 ? VK_IMAGE_VIEW_TYPE_3D : VK_IMAGE_VIEW_TYPE_2D,
                             .format = format_,
                             .subresourceRange = {aspect(), 0, desc_.levels, 0, 1}};
  const VkDevice device = device_.driver.device;
  if (vkCreateImageView(device, &info, nullptr, &sampled_) != VK_SUCCESS) return false;
  if (!(desc_.usage & (Target | Write))) return true;
  info.subresourceRange.levelCount = 1;
  return vkCreateImageView(device, &info, nullptr, &attachment_) == VK_SUCCESS;
}

VulkanTexture::~VulkanTexture() {
  const VkDevice device = device_.driver.device;
  if (attachment_) vkDestroyImageView(device, attachment_, nullptr);
  if (sampled_) vkDestroyImageView(device, sampled_, nullptr);
  if (image_) vkDestroyImage(device, image_, nullptr);
}

VkExtent3D VulkanTexture::extent(uint32_t level) const {
  const auto side = [&](uint32_t full) { return std::max(1u, full >> level); };
  return {side(desc_.width), side(desc_.height), side(desc_.depth)};
}

bool VulkanTexture::holds(const Region& region, uint32_t level) const {
  if (level >= desc_.levels || desc_.samples > 1 || !region.width || !region.height || !region.depth) return false;
  const auto size = extent(level);
  const auto fits = [](uint32_t start, uint32_t length, uint32_t full) {
    return start <= full && length <= full - start;
  };
  const auto aligned = [&](uint32_t start, uint32_t length, uint32_t full) {
    return start % facts_.blockSide == 0 && (length % facts_.blockSide == 0 || start + length == full);
  };
  return fits(region.x, region.width, size.width) && fits(region.y, region.height, size.height) &&
         fits(region.z, region.depth, size.depth) && aligned(region.x, region.width, size.width) &&
         aligned(region.y, region.height, size.height);
}

void VulkanTexture::write(const Region& region, uint32_t level, const void* bytes, size_t rowBytes, size_t sliceBytes) {
  if (!holds(region, level)) return;
  const Rows rows(region, facts_);
  // In bands, so that a large picture is not in memory a third time.
  const uint32_t bandRows = std::max<uint32_t>(1, uint32_t(kBandBytes / rows.bytes));
  if (region.depth > 1 || rows.count <= bandRows) return writeBand(region, level, bytes, rowBytes, sliceBytes);
  for (uint32_t row = 0; row < rows.count; row += bandRows) {
    Region band = region;
    band.y += row * facts_.blockSide;
    band.height = std::min(bandRows * facts_.blockSide, region.height - row * facts_.blockSide);
    writeBand(band, level, static_cast<const std::byte*>(bytes) + row * rowBytes, rowBytes, 0);
  }
}

void VulkanTexture::writeBand(const Region& region, uint32_t level, const void* bytes, size_t rowBytes,
                              size_t sliceBytes) {
  const Rows rows(region, facts_);
  const auto staging = VulkanBuffer::make(device_, rows.total());
  if (!staging) return;
  rows.each(rowBytes, sliceBytes, [&](size_t from, size_t to, size_t count) {
    std::memcpy(staging->contents() + to, static_cast<const std::byte*>(bytes) + from, count);
  });
  if (halves_) halvesFromSigned(staging->contents(), rows.total() / 2);

  device_.work.prepare(rows.total(), [&](Recorder& recorder) {
    recorder.keep(*this);
    recorder.keep(*staging);
    recorder.barrier();
    const auto copy = copyOf(region, level, aspect());
    const VkCopyBufferToImageInfo2 info{.sType = VK_STRUCTURE_TYPE_COPY_BUFFER_TO_IMAGE_INFO_2,
                                        .srcBuffer = staging->handle(),
                                        .dstImage = image_,
                                        .dstImageLayout = VK_IMAGE_LAYOUT_GENERAL,
                                        .regionCount = 1,
                                        .pRegions = &copy};
    vkCmdCopyBufferToImage2(recorder.commands(), &info);
  });
}

bool VulkanTexture::read(const Region& region, uint32_t level, void* bytes, size_t rowBytes, size_t sliceBytes) const {
  if (!holds(region, level)) return false;
  const Rows rows(region, facts_);
  const auto staging = VulkanBuffer::make(device_, rows.total());
  auto recorder = device_.work.recorder();
  if (!staging || !recorder) return false;
  recorder->barrier();
  const auto copy = copyOf(region, level, aspect());
  const VkCopyImageToBufferInfo2 info{.sType = VK_STRUCTURE_TYPE_COPY_IMAGE_TO_BUFFER_INFO_2,
                                      .srcImage = image_,
                                      .srcImageLayout = VK_IMAGE_LAYOUT_GENERAL,
                                      .dstBuffer = staging->handle(),
                                      .regionCount = 1,
                                      .pRegions = &copy};
  vkCmdCopyImageToBuffer2(recorder->commands(), &info);
  const VkMemoryBarrier2 toCpu{.sType = VK_STRUCTURE_TYPE_MEMORY_BARRIER_2,
                               .srcStageMask = VK_PIPELINE_STAGE_2_ALL_TRANSFER_BIT,
                               .srcAccessMask = VK_ACCESS_2_TRANSFER_WRITE_BIT,
                               .dstStageMask = VK_PIPELINE_STAGE_2_HOST_BIT,
                               .dstAccessMask = VK_ACCESS_2_HOST_READ_BIT};
  const VkDependencyInfo barrier{
      .sType = VK_STRUCTURE_TYPE_DEPENDENCY_INFO, .memoryBarrierCount = 1, .pMemoryBarriers = &toCpu};
  vkCmdPipelineBarrier2(recorder->commands(), &barrier);
  if (!device_.work.run(std::move(recorder))) return false;

  if (halves_) signedFromHalves(staging->contents(), rows.total() / 2);
  rows.each(rowBytes, sliceBytes, [&](size_t to, size_t from, size_t count) {
    std::memcpy(static_cast<std::byte*>(bytes) + to, staging->contents() + from, count);
  });
  return true;
}

void VulkanTexture::setLabel(std::string_view text) {
  Labelled::setLabel(text);
  device_.driver.name(VK_OBJECT_TYPE_IMAGE, reinterpret_cast<uint64_t>(image_), text);
}

}  // namespace gpu
