// The Vulkan device that everything else stands on, and what it can do. Opened once, read by all threads.
#pragma once
#include <vulkan/vulkan.h>

#include <cstdint>
#include <memory>
#include <string_view>

namespace gpu {

class Driver {
 public:
  // The best graphics card that has all we need, else the software driver, else none.
  static std::unique_ptr<Driver> open();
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

  // For captures and messages; they do nothing where the driver has no such tools.
  void name(VkObjectType, uint64_t handle, std::string_view text) const;
  void beginGroup(VkCommandBuffer, std::string_view) const;
  void endGroup(VkCommandBuffer) const;
  void mark(VkCommandBuffer, std::string_view) const;

 private:
  bool openInstance();
  bool openDevice(VkPhysicalDevice);

  VkDebugUtilsMessengerEXT messenger_{};
  PFN_vkSetDebugUtilsObjectNameEXT setName_{};
  PFN_vkCmdBeginDebugUtilsLabelEXT beginLabel_{};
  PFN_vkCmdEndDebugUtilsLabelEXT endLabel_{};
  PFN_vkCmdInsertDebugUtilsLabelEXT insertLabel_{};
};

}  // namespace gpu
