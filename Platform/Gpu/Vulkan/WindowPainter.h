// Copies finished pictures into the images of a window.
#pragma once
#include "Platform/Gpu/DisplayClock.h"
#include "Platform/Gpu/Vulkan/VulkanDevice.h"

namespace gpu {

class WindowPainter final : public Painter {
 public:
  WindowPainter(Ref<VulkanDevice> device, VkSurfaceKHR surface, WindowSize size)
      : device_(std::move(device)), surface_(surface), windowSize_(std::move(size)) {}
  ~WindowPainter() override;
  bool ready();  // whether the device can draw into this window at all

  void paint(const Ref<Texture>&) override;

 private:
  std::array<uint32_t, 2> sizeNow(const TextureDesc& picture) const {
    return windowSize_ ? windowSize_() : std::array{picture.width, picture.height};
  }
  bool prepareImages(const TextureDesc& picture, std::array<uint32_t, 2> painted);  // false while the window shows none
  bool rebuild(const VkSurfaceCapabilitiesKHR&);
  bool acquire(uint32_t& image);
  bool copy(VulkanTexture&, VkImage);

  const Ref<VulkanDevice> device_;
  const VkSurfaceKHR surface_;
  const WindowSize windowSize_;
  VkFence acquired_{};
  VkSwapchainKHR swapchain_{};
  bool outdated_ = false;  // the driver asks for new images
  bool encoding_ = false;  // its images hold sRGB values and are written in linear ones
  VkFormat format_{};
  VkExtent2D size_{};
  std::vector<VkImage> images_;
};

}  // namespace gpu
