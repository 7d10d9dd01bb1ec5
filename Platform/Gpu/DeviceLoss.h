#pragma once
#include <string_view>

namespace gpu {

// What the process's notification centre hears, on the main thread, once a device is lost.
inline constexpr std::string_view kDeviceLost = "device-lost";

}  // namespace gpu
