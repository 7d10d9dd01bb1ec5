#include "Scene/SceneSwitches.h"

#include <atomic>

namespace zadaradud {
namespace {

std::atomic<bool> g_scene_on_demand_enabled{false};
std::atomic<SceneResolution> g_resolution{SceneResolution::Source};

}  // namespace

void SetSceneResolution(SceneResolution resolution) { g_resolution.store(resolution, std::memory_order_relaxed); }
SceneResolution CurrentSceneResolution() { return g_resolution.load(std::memory_order_relaxed); }

void SetSceneOnDemandEnabled(bool on) { g_scene_on_demand_enabled.store(on, std::memory_order_relaxed); }
bool SceneOnDemandEnabled() { return g_scene_on_demand_enabled.load(std::memory_order_relaxed); }

}  // namespace zadaradud
