#include "Scene/RenderGraph/SceneOptimization.h"

#include <gtest/gtest.h>

#include "Scene/RenderGraph/DemandReasons.h"

namespace zadaradud {
namespace {

TEST(SceneOptimization, AddsUpWhatRenderersSaved) {
  render::ResetSceneOptimizationTotalsForTesting();
  render::RecordSceneOptimizationFrame(5, 2);
  render::RecordSceneOptimizationFrame(1, 6);
  render::RecordElidedCopies(3);
  render::AdjustSceneOptimizationPinnedBytes(-100);
  auto totals = render::CurrentSceneOptimizationTotals();
  EXPECT_EQ(totals.executedPasses, 6u);
  EXPECT_EQ(totals.skippedPasses, 8u);
  EXPECT_EQ(totals.elidedCopies, 3u);
  EXPECT_EQ(totals.pinnedBytes, 0u);
  render::AdjustSceneOptimizationPinnedBytes(150);
  EXPECT_EQ(render::CurrentSceneOptimizationTotals().pinnedBytes, 50u);
}

TEST(DemandReasons, EachInputAsksForFramesInItsOwnWay) {
  EXPECT_EQ(SceneDemandReasonsFromShaderInputs(shader_input::kTime), 0x20u);
  EXPECT_EQ(SceneDemandReasonsFromShaderInputs(shader_input::kPointer | shader_input::kGrowingMesh), 0u);
  EXPECT_EQ(SceneDemandReasonsFromShaderInputs(0x3ff), 0x23f8u);
  EXPECT_TRUE(SceneShaderInputsUsePointer(0x3ff));
  EXPECT_FALSE(SceneShaderInputsUsePointer(shader_input::kTime));
}

}  // namespace
}  // namespace zadaradud
