#include "Scene/RenderGraph/SceneOptimization.h"

#include <algorithm>
#include <atomic>

namespace zadaradud::render {
namespace {

constexpr auto kRelaxed = std::memory_order_relaxed;

std::atomic<bool> g_scene_optimization_enabled{true};

std::atomic<std::uint64_t> g_executedPasses{0};
std::atomic<std::uint64_t> g_skippedPasses{0};
std::atomic<std::uint64_t> g_elidedCopies{0};
// Renderers add and take back at their own pace, so a reader can meet it below zero.
std::atomic<std::int64_t> g_pinnedBytes{0};

}  // namespace

void SetSceneOptimizationEnabled(bool enabled) { g_scene_optimization_enabled.store(enabled, kRelaxed); }
bool SceneOptimizationEnabled() { return g_scene_optimization_enabled.load(kRelaxed); }

void RecordSceneOptimizationFrame(std::uint64_t executed, std::uint64_t skipped) {
  g_executedPasses.fetch_add(executed, kRelaxed);
  g_skippedPasses.fetch_add(skipped, kRelaxed);
}

void RecordElidedCopies(std::uint64_t count) { g_elidedCopies.fetch_add(count, kRelaxed); }

void AdjustSceneOptimizationPinnedBytes(std::int64_t delta) { g_pinnedBytes.fetch_add(delta, kRelaxed); }

SceneOptimizationTotals CurrentSceneOptimizationTotals() {
  return {
      .executedPasses = g_executedPasses.load(kRelaxed),
      .skippedPasses = g_skippedPasses.load(kRelaxed),
      .elidedCopies = g_elidedCopies.load(kRelaxed),
      .pinnedBytes = static_cast<std::uint64_t>(std::max<std::int64_t>(g_pinnedBytes.load(kRelaxed), 0)),
  };
}

void ResetSceneOptimizationTotalsForTesting() {
  g_executedPasses.store(0, kRelaxed);
  g_skippedPasses.store(0, kRelaxed);
  g_elidedCopies.store(0, kRelaxed);
  g_pinnedBytes.store(0, kRelaxed);
}

}  // namespace zadaradud::render
