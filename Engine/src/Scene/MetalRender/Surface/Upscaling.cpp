#include "Scene/MetalRender/Surface/Upscaling.h"

#include <atomic>

namespace zadaradud::metal {
namespace {

std::atomic<bool> upscaling{false};

}  // namespace

void SetMetalUpscalingEnabled(bool enabled) { upscaling.store(enabled, std::memory_order_relaxed); }
bool MetalUpscalingEnabled() { return upscaling.load(std::memory_order_relaxed); }

}  // namespace zadaradud::metal
