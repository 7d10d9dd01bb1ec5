#include "Scene/MetalRender/Surface/DisplayRefreshPeriod.h"

#include <cmath>

#include "Platform/Gpu/Layer.h"

namespace zadaradud::metal {

std::chrono::nanoseconds DisplayRefreshPeriod(std::uint32_t displayId) {
  const auto screen = displayId ? gpu::screen(displayId) : nullptr;
  const double rate = screen ? screen->info().refreshHz : 0;
  if (!std::isfinite(rate) || rate < 1) return std::chrono::nanoseconds(0);
  return std::chrono::nanoseconds(static_cast<std::int64_t>(std::ceil(1e9 / rate)));
}

}  // namespace zadaradud::metal
