#include "Platform/Gpu/Vulkan/Validation.h"

#include <atomic>
#include <mutex>
#include <string_view>
#include <utility>

#include "Platform/Gpu/Debug.h"

namespace gpu {
namespace {

std::atomic<bool> wanted = false, paint = false;

struct Messages {
  std::mutex mutex;
  std::vector<std::string> texts;
};
Messages& messages() {
  static auto* all = new Messages;  // the driver may still speak while statics are destroyed
  return *all;
}

VKAPI_ATTR VkBool32 VKAPI_CALL receive(VkDebugUtilsMessageSeverityFlagBitsEXT, VkDebugUtilsMessageTypeFlagsEXT,
                                       const VkDebugUtilsMessengerCallbackDataEXT* data, void*) {
  // Shadows are drawn by the programs of pictures, whose colours then go nowhere.
  constexpr std::string_view kUnusedColour = "Undefined-Value-ShaderOutputNotConsumed";
  if (!data->pMessageIdName || !std::string_view(data->pMessageIdName).starts_with(kUnusedColour))
    reportValidation(data->pMessage);
  return VK_FALSE;
}

}  // namespace

void validate() { wanted = true; }
bool validationWanted() { return wanted; }

void reportValidation(const char* message) {
  std::lock_guard lock(messages().mutex);
  messages().texts.emplace_back(message);
}

std::vector<std::string> takeValidationMessages() {
  std::lock_guard lock(messages().mutex);
  return std::exchange(messages().texts, {});
}

VkDebugUtilsMessengerCreateInfoEXT validationMessenger() {
  return {.sType = VK_STRUCTURE_TYPE_DEBUG_UTILS_MESSENGER_CREATE_INFO_EXT,
          .messageSeverity =
              VK_DEBUG_UTILS_MESSAGE_SEVERITY_ERROR_BIT_EXT | VK_DEBUG_UTILS_MESSAGE_SEVERITY_WARNING_BIT_EXT,
          .messageType = VK_DEBUG_UTILS_MESSAGE_TYPE_VALIDATION_BIT_EXT,
          .pfnUserCallback = receive};
}

void paintDontCare(bool on) { paint = on; }
bool paintsDontCare() { return paint; }

}  // namespace gpu
