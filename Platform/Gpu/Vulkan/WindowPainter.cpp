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
  const auto wanted = encoding ? std::array{VK_FORMAT_B8G8R8A8_SRGB, VK_FORMAT_R8G8B8A8_SRGB}
                               : std::array{VK_FORMAT_B8G8R8A8_UNORM, VK_FORMAT_R8G8B8A8_UNORM};
  const auto found = std::find_first_of(all.begin(), all.end(), wanted.begin(), wanted.end(),
                                        [](const auto& each, VkFormat format) { return each.format == format; });
  return found == all.end() ? VkSurfaceFormatKHR{} : *found;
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

}  // namespace

Ref<Screen> makeWindowScreen(const DisplayInfo& info, const Ref<Device>& device, const MakeSurface& makeSurface) {
  const auto vulkan = std::static_pointer_cast<VulkanDevice>(device);
  if (!vulkan || !vulkan->driver.windows) return nullptr;
  const auto surface = reinterpret_cast<VkSurfaceKHR>(makeSurface(vulkan->driver.instance));
  if (!surface) return nullptr;
  auto painter = std::make_unique<WindowPainter>(vulkan, surface);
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
  return supported && vkCreateFence(driver.device, &info, nullptr, &acquired_) == VK_SUCCESS;
}

void WindowPainter::paint(const Ref<Texture>& picture) {
  auto& texture = static_cast<VulkanTexture&>(*picture);
  const bool encoding = encodes(texture.desc().format);
  const VkExtent2D wanted{texture.desc().width, texture.desc().height};
  // A window that changed its size since the last picture shows that only when it is painted.
  for (int attempt = 0; attempt < 2; ++attempt) {
    if ((!swapchain_ || encoding_ != encoding || resized()) && !rebuild(encoding, wanted)) return;
    uint32_t image;
    if (!acquire(image)) continue;
    if (!copy(texture, images_[image])) return;
    const VkPresentInfoKHR info{.sType = VK_STRUCTURE_TYPE_PRESENT_INFO_KHR,
                                .swapchainCount = 1,
                                .pSwapchains = &swapchain_,
                                .pImageIndices = &image};
    const VkResult result = device_->work.present(info);
    if (result == VK_SUCCESS) return;
    rebuild(encoding, wanted);
    if (result == VK_SUBOPTIMAL_KHR) return;
  }
}

// Not every driver tells when the window has another size than its images.
bool WindowPainter::resized() const {
  VkSurfaceCapabilitiesKHR can;
  if (vkGetPhysicalDeviceSurfaceCapabilitiesKHR(device_->driver.physical, surface_, &can) != VK_SUCCESS) return false;
  const VkExtent2D now = can.currentExtent;
  return now.width != UINT32_MAX && (now.width != size_.width || now.height != size_.height);
}

bool WindowPainter::rebuild(bool encoding, VkExtent2D wanted) {
  const Driver& driver = device_->driver;
  const VkSwapchainKHR old = std::exchange(swapchain_, {});
  VkSurfaceCapabilitiesKHR can;
  VkResult result = vkGetPhysicalDeviceSurfaceCapabilitiesKHR(driver.physical, surface_, &can);
  size_ = can.currentExtent.width == UINT32_MAX
              ? VkExtent2D{std::clamp(wanted.width, can.minImageExtent.width, can.maxImageExtent.width),
                           std::clamp(wanted.height, can.minImageExtent.height, can.maxImageExtent.height)}
              : can.currentExtent;
  const VkSurfaceFormatKHR format = windowFormat(driver, surface_, encoding);
  if (result == VK_SUCCESS && format.format && size_.width && size_.height) {
    const VkSwapchainCreateInfoKHR info{
        .sType = VK_STRUCTURE_TYPE_SWAPCHAIN_CREATE_INFO_KHR,
        .surface = surface_,
        .minImageCount = can.maxImageCount ? std::min(can.minImageCount + 1, can.maxImageCount) : can.minImageCount + 1,
        .imageFormat = format.format,
        .imageColorSpace = format.colorSpace,
        .imageExtent = size_,
        .imageArrayLayers = 1,
        .imageUsage = VK_IMAGE_USAGE_TRANSFER_DST_BIT,
        .preTransform = can.currentTransform,
        .compositeAlpha = VK_COMPOSITE_ALPHA_OPAQUE_BIT_KHR,
        .presentMode = VK_PRESENT_MODE_FIFO_KHR,
        .clipped = VK_TRUE,
        .oldSwapchain = old};
    result = vkCreateSwapchainKHR(driver.device, &info, nullptr, &swapchain_);
  }
  if (old) vkDestroySwapchainKHR(driver.device, old, nullptr);
  if (!swapchain_) return false;
  encoding_ = encoding;
  uint32_t count = 0;
  vkGetSwapchainImagesKHR(driver.device, swapchain_, &count, nullptr);
  images_.resize(count);
  return vkGetSwapchainImagesKHR(driver.device, swapchain_, &count, images_.data()) == VK_SUCCESS;
}

bool WindowPainter::acquire(uint32_t& image) {
  const VkDevice device = device_->driver.device;
  const VkResult result = vkAcquireNextImageKHR(device, swapchain_, kLongestWait, {}, acquired_, &image);
  if (result != VK_SUCCESS && result != VK_SUBOPTIMAL_KHR) {
    if (result == VK_ERROR_OUT_OF_DATE_KHR) rebuild(encoding_, size_);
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
  const VkImageBlit2 region{.sType = VK_STRUCTURE_TYPE_IMAGE_BLIT_2,
                            .srcSubresource = {VK_IMAGE_ASPECT_COLOR_BIT, 0, 0, 1},
                            .srcOffsets = {{}, corner(texture.desc().width, texture.desc().height)},
                            .dstSubresource = {VK_IMAGE_ASPECT_COLOR_BIT, 0, 0, 1},
                            .dstOffsets = {{}, corner(size_.width, size_.height)}};
  const VkBlitImageInfo2 info{.sType = VK_STRUCTURE_TYPE_BLIT_IMAGE_INFO_2,
                              .srcImage = texture.image(),
                              .srcImageLayout = VK_IMAGE_LAYOUT_GENERAL,
                              .dstImage = image,
                              .dstImageLayout = VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL,
                              .regionCount = 1,
                              .pRegions = &region,
                              .filter = VK_FILTER_LINEAR};
  vkCmdBlitImage2(recorder->commands(), &info);
  changeLayout(recorder->commands(), image, VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL, VK_IMAGE_LAYOUT_PRESENT_SRC_KHR);
  return device_->work.run(std::move(recorder));
}

}  // namespace gpu
