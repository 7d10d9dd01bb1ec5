// What holds for every wallpaper of the process. None of these touches the last error.
#include "Scene/MetalRender/Surface/DisplayFraming.h"
#include "Scene/MetalRender/Surface/Upscaling.h"
#include "Scene/MetalRender/Textures/VideoPlaneSampling.h"
#include "Scene/RenderGraph/SceneOptimization.h"
#include "Scene/SceneSwitches.h"
#include "zorvane.h"

using namespace zadaradud;

void tev_set_scene_on_demand_enabled(bool enabled) { SetSceneOnDemandEnabled(enabled); }
int tev_scene_on_demand_enabled(void) { return SceneOnDemandEnabled(); }

void tev_set_scene_optimization_enabled(bool enabled) { render::SetSceneOptimizationEnabled(enabled); }
int tev_scene_optimization_enabled(void) { return render::SceneOptimizationEnabled(); }

void tev_scene_optimization_stats(uint64_t* passes_planned, uint64_t* passes_skipped, uint64_t* copies_elided,
                                  uint64_t* pinned_bytes) {
  const render::SceneOptimizationTotals totals = render::CurrentSceneOptimizationTotals();
  if (passes_planned) *passes_planned = totals.executedPasses;
  if (passes_skipped) *passes_skipped = totals.skippedPasses;
  if (copies_elided) *copies_elided = totals.elidedCopies;
  if (pinned_bytes) *pinned_bytes = totals.pinnedBytes;
}

void tev_set_scene_resolution(int32_t resolution) {
  SetSceneResolution(resolution == 1 ? SceneResolution::Screen : SceneResolution::Source);
}
int tev_current_scene_resolution(void) { return CurrentSceneResolution() == SceneResolution::Screen; }

void tev_set_scene_video_plane_sampling_enabled(bool enabled) { metal::SetMetalVideoPlaneSamplingEnabled(enabled); }
int tev_scene_video_plane_sampling_enabled(void) { return metal::MetalVideoPlaneSamplingEnabled(); }

void tev_set_scene_display_framing_enabled(bool enabled) { metal::SetMetalSceneDisplayFramingEnabled(enabled); }
int tev_scene_display_framing_enabled(void) { return metal::MetalSceneDisplayFramingEnabled(); }

void tev_set_metalfx_upscaling_enabled(bool enabled) { metal::SetMetalUpscalingEnabled(enabled); }
int tev_metalfx_upscaling_enabled(void) { return metal::MetalUpscalingEnabled(); }
