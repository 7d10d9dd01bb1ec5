#include "Scene/MetalRender/Textures/VideoPlaneSampling.h"

#include <atomic>

namespace zadaradud::metal {
namespace {

std::atomic<bool> g_video_plane_sampling_enabled{false};

}  // namespace

void SetMetalVideoPlaneSamplingEnabled(bool enabled) {
  g_video_plane_sampling_enabled.store(enabled, std::memory_order_relaxed);
}

bool MetalVideoPlaneSamplingEnabled() { return g_video_plane_sampling_enabled.load(std::memory_order_relaxed); }

}  // namespace zadaradud::metal
