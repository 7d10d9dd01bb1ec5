// The validation layer, where Debug.h asked for it.
#pragma once
#include <vulkan/vulkan.h>

namespace gpu {

bool validationWanted();
void reportValidation(const char* message);
VkDebugUtilsMessengerCreateInfoEXT validationMessenger();

bool paintsDontCare();

}  // namespace gpu
