#pragma once

#include <chrono>
#include <cstdint>

namespace zadaradud::metal {

// How long a display shows each picture; 0 when it does not say. Any thread.
std::chrono::nanoseconds DisplayRefreshPeriod(std::uint32_t displayId);

}  // namespace zadaradud::metal
