#include "Platform/Gpu/Vulkan/WindowPainter.h"

#include <algorithm>

#include "Platform/Gpu/DisplayScreen.h"
#include "Platform/Gpu/Vulkan/VulkanTexture.h"
#include "Platform/Gpu/Window.h"

namespace gpu {
namespace {

constexpr uint64_t kLongestWait = 100'000'000;  // nanoseconds; a hidden window gives no images

// Blits keep colours only between images that agree on whether their bytes are encoded.
bool encodes(Format picture) { return picture != Format::BGRA8; }

VkSurfaceFormatKHR windowFormat(const Driver& driver, VkSurfaceKHR surface, bool encoding) {
  uint32_t count = 0;
  vkGetPhysicalDeviceSurfaceFormatsKHR(driver.physical, surface, &count, nullptr);
  std::vector<VkSurfaceFormatKHR> all(count);
  vkGetPhysicalDeviceSurfaceFormatsKHR(driver.physical, surface, &count, all.data());
  const std::vector<VkFormat> wishes =
      encoding ? std::vector{VK_FORMAT_B8G8R8A8_SRGB, VK_FORMAT_R8G8B8A8_SRGB}
               : std::vector{VK_FORMAT_B8G8R8A8_UNORM, VK_FORMAT_R8G8B8A8_UNORM,  // then desktops with 30 bits
                             VK_FORMAT_A2R10G10B10_UNORM_PACK32, VK_FORMAT_A2B10G10R10_UNORM_PACK32};
  for (const VkFormat wish : wishes)
    for (const VkSurfaceFormatKHR& each : all)
      if (each.format == wish && each.colorSpace == VK_COLOR_SPACE_SRGB_NONLINEAR_KHR) return each;
  return {};
}

// A new picture takes the place of one that still waits for the display, where the driver can do that. Else presenting
// may wait, for as long as something hides the window, while all other work for the card waits behind it.
VkPresentModeKHR presentMode(const Driver& driver, VkSurfaceKHR surface) {
  uint32_t count = 0;
  vkGetPhysicalDeviceSurfacePresentModesKHR(driver.physical, surface, &count, nullptr);
  std::vector<VkPresentModeKHR> all(count);
  vkGetPhysicalDeviceSurfacePresentModesKHR(driver.physical, surface, &count, all.data());
  const bool replaces = std::find(all.begin(), all.end(), VK_PRESENT_MODE_MAILBOX_KHR) != all.end();
  return replaces ? VK_PRESENT_MODE_MAILBOX_KHR : VK_PRESENT_MODE_FIFO_KHR;
}

VkCompositeAlphaFlagBitsKHR opacity(const VkSurfaceCapabilitiesKHR& can) {
  const VkCompositeAlphaFlagsKHR all = can.supportedCompositeAlpha;
  if (all & VK_COMPOSITE_ALPHA_OPAQUE_BIT_KHR) return VK_COMPOSITE_ALPHA_OPAQUE_BIT_KHR;
  return VkCompositeAlphaFlagBitsKHR(all & (~all + 1));  // the first of them
}

// Some windows have a size of their own, others take that of what is painted into them.
VkExtent2D sizeOf(const VkSurfaceCapabilitiesKHR& can, std::array<uint32_t, 2> painted) {
  if (can.currentExtent.width != UINT32_MAX) return can.currentExtent;
  const auto [width, height] = painted;
  return {std::clamp(width, can.minImageExtent.width, can.maxImageExtent.width),
          std::clamp(height, can.minImageExtent.height, can.maxImageExtent.height)};
}

VkOffset3D corner(uint32_t width, uint32_t height) { return {int32_t(width), int32_t(height), 1}; }

void changeLayout(VkCommandBuffer commands, VkImage image, VkImageLayout from, VkImageLayout to) {
  const VkImageMemoryBarrier2 change{.sType = VK_STRUCTURE_TYPE_IMAGE_MEMORY_BARRIER_2,
                                     .srcStageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT,
                                     .srcAccessMask = VK_ACCESS_2_MEMORY_WRITE_BIT,
                                     .dstStageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT,
                                     .dstAccessMask = VK_ACCESS_2_MEMORY_READ_BIT | VK_ACCESS_2_MEMORY_WRITE_BIT,
                                     .oldLayout = from,
                                     .newLayout = to,
                                     .image = image,
                                     .subresourceRange = {VK_IMAGE_ASPECT_COLOR_BIT, 0, 1, 0, 1}};
  const VkDependencyInfo info{
      .sType = VK_STRUCTURE_TYPE_DEPENDENCY_INFO, .imageMemoryBarrierCount = 1, .pImageMemoryBarriers = &change};
  vkCmdPipelineBarrier2(commands, &info);
}

void copyBytes(VkCommandBuffer commands, const VulkanTexture& texture, VkImage image) {
  const VkImageCopy region{.srcSubresource = {VK_IMAGE_ASPECT_COLOR_BIT, 0, 0, 1},
                           .dstSubresource = {VK_IMAGE_ASPECT_COLOR_BIT, 0, 0, 1},
                           .extent = texture.extent(0)};
  vkCmdCopyImage(commands, texture.image(), VK_IMAGE_LAYOUT_GENERAL, image, VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL, 1,
                 &region);
}

// To a driver this is a draw, even where nothing changes: several times the work of a copy.
void resample(VkCommandBuffer commands, const VulkanTexture& texture, VkImage image, VkExtent2D size) {
  const VkImageBlit2 region{.sType = VK_STRUCTURE_TYPE_IMAGE_BLIT_2,
                            .srcSubresource = {VK_IMAGE_ASPECT_COLOR_BIT, 0, 0, 1},
                            .srcOffsets = {{}, corner(texture.desc().width, texture.desc().height)},
                            .dstSubresource = {VK_IMAGE_ASPECT_COLOR_BIT, 0, 0, 1},
                            .dstOffsets = {{}, corner(size.width, size.height)}};
  const VkBlitImageInfo2 info{.sType = VK_STRUCTURE_TYPE_BLIT_IMAGE_INFO_2,
                              .srcImage = texture.image(),
                              .srcImageLayout = VK_IMAGE_LAYOUT_GENERAL,
                              .dstImage = image,
                              .dstImageLayout = VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL,
                              .regionCount = 1,
                              .pRegions = &region,
                              .filter = VK_FILTER_LINEAR};
  vkCmdBlitImage2(commands, &info);
}

}  // namespace

Ref<Screen> makeWindowScreen(const DisplayInfo& info, const Ref<Device>& device, const MakeSurface& makeSurface,
                             WindowSize size) {
  const auto vulkan = std::static_pointer_cast<VulkanDevice>(device);
  if (!vulkan || !vulkan->driver.windows) return nullptr;
  const auto surface = reinterpret_cast<VkSurfaceKHR>(makeSurface(vulkan->driver.instance));
  if (!surface) return nullptr;
  auto painter = std::make_unique<WindowPainter>(vulkan, surface, std::move(size));
  return painter->ready() ? DisplayScreen::make(info, std::move(painter)) : nullptr;
}

WindowPainter::~WindowPainter() {
  const Driver& driver = device_->driver;
  if (swapchain_) vkDestroySwapchainKHR(driver.device, swapchain_, nullptr);
  if (acquired_) vkDestroyFence(driver.device, acquired_, nullptr);
  vkDestroySurfaceKHR(driver.instance, surface_, nullptr);
}

bool WindowPainter::ready() {
  const Driver& driver = device_->driver;
  VkBool32 supported = VK_FALSE;
  vkGetPhysicalDeviceSurfaceSupportKHR(driver.physical, driver.family, surface_, &supported);
  const VkFenceCreateInfo info{.sType = VK_STRUCTURE_TYPE_FENCE_CREATE_INFO};
  return supported && windowFormat(driver, surface_, false).format &&
         vkCreateFence(driver.device, &info, nullptr, &acquired_) == VK_SUCCESS;
}

void WindowPainter::paint(const Ref<Texture>& picture) {
  if (device_->lost()) return;  // the picture may come from another device by now
  auto& texture = static_cast<VulkanTexture&>(*picture);
  // A window that changed its size since the last picture may show that only when it is painted.
  for (int attempt = 0; attempt < 2; ++attempt) {
    uint32_t image;
    const auto size = sizeNow(texture.desc());
    if (!prepareImages(texture.desc(), size)) return;
    if (!acquire(image)) continue;
    outdated_ = !copy(texture, images_[image]);  // then its images stay taken
    if (outdated_) return;
    outdated_ = sizeNow(texture.desc()) != size;
    if (outdated_) continue;
    const VkPresentInfoKHR info{.sType = VK_STRUCTURE_TYPE_PRESENT_INFO_KHR,
                                .swapchainCount = 1,
                                .pSwapchains = &swapchain_,
                                .pImageIndices = &image};
    const VkResult result = device_->work.present(info);
    outdated_ = result != VK_SUCCESS;
    if (result == VK_SUCCESS || result == VK_SUBOPTIMAL_KHR) return;
  }
}

// Not every driver tells when the window has another size than its images, so this asks.
bool WindowPainter::prepareImages(const TextureDesc& picture, std::array<uint32_t, 2> painted) {
  VkSurfaceCapabilitiesKHR can;
  if (vkGetPhysicalDeviceSurfaceCapabilitiesKHR(device_->driver.physical, surface_, &can) != VK_SUCCESS) return false;
  const VkExtent2D size = sizeOf(can, painted);
  const bool encoding = encodes(picture.format);
  if (swapchain_ && !outdated_ && encoding_ == encoding && size_.width == size.width && size_.height == size.height)
    return true;
  size_ = size;
  encoding_ = encoding;
  return rebuild(can);
}

bool WindowPainter::rebuild(const VkSurfaceCapabilitiesKHR& can) {
  const Driver& driver = device_->driver;
  const VkSwapchainKHR old = std::exchange(swapchain_, {});
  const VkSurfaceFormatKHR format = windowFormat(driver, surface_, encoding_);
  format_ = format.format;
  const uint32_t wanted = can.minImageCount + 1;
  if (format.format && size_.width && size_.height) {
    const VkSwapchainCreateInfoKHR info{
        .sType = VK_STRUCTURE_TYPE_SWAPCHAIN_CREATE_INFO_KHR,
        .surface = surface_,
        .minImageCount = can.maxImageCount ? std::min(wanted, can.maxImageCount) : wanted,
        .imageFormat = format.format,
        .imageColorSpace = format.colorSpace,
        .imageExtent = size_,
        .imageArrayLayers = 1,
        .imageUsage = VK_IMAGE_USAGE_TRANSFER_DST_BIT,
        .preTransform = can.currentTransform,
        .compositeAlpha = opacity(can),
        .presentMode = presentMode(driver, surface_),
        .clipped = VK_TRUE,
        .oldSwapchain = old};
    if (vkCreateSwapchainKHR(driver.device, &info, nullptr, &swapchain_) != VK_SUCCESS) swapchain_ = {};
  }
  if (old) vkDestroySwapchainKHR(driver.device, old, nullptr);
  if (!swapchain_) return false;
  outdated_ = false;
  uint32_t count = 0;
  vkGetSwapchainImagesKHR(driver.device, swapchain_, &count, nullptr);
  images_.resize(count);
  return vkGetSwapchainImagesKHR(driver.device, swapchain_, &count, images_.data()) == VK_SUCCESS;
}

bool WindowPainter::acquire(uint32_t& image) {
  const VkDevice device = device_->driver.device;
  const VkResult result =
      device_->driver.heard(vkAcquireNextImageKHR(device, swapchain_, kLongestWait, {}, acquired_, &image));
  if (result != VK_SUCCESS && result != VK_SUBOPTIMAL_KHR) {
    outdated_ = result == VK_ERROR_OUT_OF_DATE_KHR;
    return false;
  }
  vkWaitForFences(device, 1, &acquired_, VK_TRUE, UINT64_MAX);
  vkResetFences(device, 1, &acquired_);
  return true;
}

bool WindowPainter::copy(VulkanTexture& texture, VkImage image) {
  auto recorder = device_->work.recorder();
  if (!recorder) return false;
  recorder->barrier();
  changeLayout(recorder->commands(), image, VK_IMAGE_LAYOUT_UNDEFINED, VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL);
  if (texture.format() == format_ && texture.desc().width == size_.width && texture.desc().height == size_.height)
    copyBytes(recorder->commands(), texture, image);
  else
    resample(recorder->commands(), texture, image, size_);
  changeLayout(recorder->commands(), image, VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL, VK_IMAGE_LAYOUT_PRESENT_SRC_KHR);
  return device_->work.run(std::move(recorder));
}

}  // namespace gpu
