// How one wallpaper fares. All but the counters leave the last error alone.
#include <algorithm>
#include <cstring>

#include "Api/SceneHandle.h"
#include "Audio/AudioResponseService.h"
#include "Scene/Host/RenderStatus.h"
#include "Utils/RendererCounters.h"

using namespace zadaradud;
using namespace zadaradud::api;

namespace {

constexpr std::string_view kNoCounterBuffer = "the counter buffer is NULL";

}  // namespace

int tev_scene_zadaradud_surface_health(const tev_scene_zadaradud* scene, tev_surface_health* out) {
  if (!scene || !out) return 1;
  const SceneSurfaceHealth health = scene->engine.surfaceHealth();
  *out = {health.framesDrawn, health.framesPresented, health.framesFailed, health.msSinceLastPresent, health.state};
  return 0;
}

int tev_scene_zadaradud_update_mode(const tev_scene_zadaradud* scene) {
  if (!scene) return -1;
  const int kind = scene->engine.sceneUpdateKind();
  return kind <= 2 ? kind : 5;
}

static_assert(TEV_PICTURE_UNFINISHED == zadaradud::RenderStatus::kUnfinished);

uint32_t tev_scene_zadaradud_demand_reasons(const tev_scene_zadaradud* scene) {
  return scene ? scene->engine.sceneDemandReasons() : 0;
}

int tev_scene_zadaradud_backend(const tev_scene_zadaradud* scene) {
  if (!scene) return -1;
  const SceneBackendSelection selection = scene->engine.sceneBackendSelection();
  return selection.decided && selection.failureStage == SceneFailureStage::None ? 1 : -1;
}

int tev_scene_zadaradud_backend_failure(const tev_scene_zadaradud* scene) {
  return scene ? static_cast<int>(scene->engine.sceneBackendSelection().failureStage) : 0;
}

size_t tev_scene_zadaradud_backend_failure_reason(const tev_scene_zadaradud* scene, char* buffer, size_t capacity) {
  if (!scene) return 0;
  const std::string reason = scene->engine.sceneBackendSelection().reason;
  if (!reason.empty() && buffer && capacity != 0) {
    const std::size_t copied = reason.copy(buffer, capacity - 1);
    buffer[copied] = 0;
  }
  return reason.size();
}

int tev_scene_zadaradud_video_path(const tev_scene_zadaradud* scene) {
  const int path = scene ? scene->engine.sceneVideoPath() : 0;
  return path <= 6 ? path : 0;
}

int tev_scene_zadaradud_scene_optimization_applied(const tev_scene_zadaradud* scene) {
  return scene ? scene->engine.sceneOptimizationApplied() : -1;
}

int tev_renderer_counters_set_enabled(bool enabled) {
  return Report([&] {
    RendererCounters::s_enabled.store(enabled, std::memory_order_relaxed);
    return 0;
  });
}

int tev_renderer_counters_enabled(void) { return RendererCounters::s_enabled.load(std::memory_order_relaxed); }

int tev_scene_zadaradud_counters(const tev_scene_zadaradud* scene, uint64_t* values, size_t capacity, size_t* count) {
  return ReportFor(scene, [&] {
    if (!values) return Fail(kNoCounterBuffer);
    const std::size_t written = scene->engine.counters(values, capacity);
    if (count) *count = written;
    return 0;
  });
}

int tev_renderer_shared_counters(uint64_t* values, size_t capacity, size_t* count) {
  return Report([&] {
    if (!values) return Fail(kNoCounterBuffer);
    const audio::AudioSpectrumSnapshot heard = audio::CurrentAudioSpectrumSnapshot();
    const uint64_t shared[] = {heard.sequence, heard.totalFrames};
    const std::size_t written = std::min(capacity, std::size(shared));
    std::copy_n(shared, written, values);
    if (count) *count = written;
    return 0;
  });
}
