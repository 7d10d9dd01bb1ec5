#pragma once

#include <cstddef>
#include <cstdint>

// The process-wide switch for leaving out work whose result is already there, and what that saved so far. The host
// program uses both from any thread; renderers read the switch and add to the totals on their render threads.
namespace zadaradud::render {

void SetSceneOptimizationEnabled(bool enabled);  // on at start
bool SceneOptimizationEnabled();

struct SceneOptimizationTotals {
  std::uint64_t executedPasses = 0;
  std::uint64_t skippedPasses = 0;
  std::uint64_t elidedCopies = 0;
  std::uint64_t pinnedBytes = 0;
};

void RecordSceneOptimizationFrame(std::uint64_t executed, std::uint64_t skipped);
void RecordElidedCopies(std::uint64_t count);
void AdjustSceneOptimizationPinnedBytes(std::int64_t delta);

SceneOptimizationTotals CurrentSceneOptimizationTotals();
void ResetSceneOptimizationTotalsForTesting();

}  // namespace zadaradud::render
