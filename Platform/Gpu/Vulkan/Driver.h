// The Vulkan device that everything else stands on, and what it can do. Opened once, read by all threads.
#pragma once
#include <vulkan/vulkan.h>

#include <atomic>
#include <cstdint>
#include <memory>
#include <string_view>

#include "Platform/Gpu/Window.h"

namespace gpu {

class Driver {
 public:
  // The system's first graphics card that has all we need, and can draw into the window if one is given. Else the
  // software driver, else none.
  static std::unique_ptr<Driver> open(const MakeSurface& = {});
  ~Driver();

  VkInstance instance{};
  VkPhysicalDevice physical{};
  VkDevice device{};
  VkQueue queue{};
  uint32_t family = 0;

  VkPhysicalDeviceProperties properties{};
  VkPhysicalDeviceIDProperties ids{};
  VkPhysicalDeviceMemoryProperties memory{};
  bool compressedBlocks = false, anisotropy = false, windows = false;

  VkFormatFeatureFlags features(VkFormat) const;

  // Passes on what a call that may wait for the card answered, and remembers when the card was lost.
  VkResult heard(VkResult) const;
  bool lost() const { return lost_; }

  // For captures and messages; they do nothing where the driver has no such tools.
  void name(VkObjectType, uint64_t handle, std::string_view text) const;
  void beginGroup(VkCommandBuffer, std::string_view) const;
  void endGroup(VkCommandBuffer) const;
  void mark(VkCommandBuffer, std::string_view) const;

 private:
  bool openInstance();
  bool openDevice(VkPhysicalDevice);

  mutable std::atomic<bool> lost_ = false;
  VkDebugUtilsMessengerEXT messenger_{};
  PFN_vkSetDebugUtilsObjectNameEXT setName_{};
  PFN_vkCmdBeginDebugUtilsLabelEXT beginLabel_{};
  PFN_vkCmdEndDebugUtilsLabelEXT endLabel_{};
  PFN_vkCmdInsertDebugUtilsLabelEXT insertLabel_{};
};

}  // namespace gpu
