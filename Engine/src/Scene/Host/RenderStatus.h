#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>

#include "Scene/Host/SceneHostRecords.h"
#include "Scene/RenderGraph/SceneOptimization.h"
#include "Scene/SceneBackendSelection.h"

namespace zadaradud {

// What a wallpaper's render thread lets others know. It alone writes; any thread may read.
class RenderStatus {
 public:
  enum class Health : std::uint32_t { Well = 0, FrameFailed = 1, Stopped = 2 };

  // Demand reasons.
  static constexpr std::uint32_t kNotJudged = 0x2000;   // it is not known yet what the scene needs
  static constexpr std::uint32_t kUnfinished = 0x4000;  // the screen does not show yet all that the scene has come to

  SceneSurfaceHealth surfaceHealth() const;
  SceneBackendSelection backendSelection() const;
  // Whether the render graph was built with the switch as it stands now.
  bool optimizationApplied() const { return optimizationAtBuild == render::SceneOptimizationEnabled(); }

  void framePresented();
  void setBackendSelection(SceneBackendSelection selection);

  std::atomic<Health> health = Health::Well;
  std::atomic<std::uint64_t> framesDrawn = 0, framesFailed = 0;
  std::atomic<std::uint8_t> updateKind = 0;  // 0 draws on, 1 rests
  std::atomic<std::uint32_t> demandReasons = kNotJudged;
  std::atomic<std::uint8_t> videoPath = 0;
  std::atomic<bool> pointerWakes = true;  // the scene looks at the pointer
  std::atomic<bool> optimizationAtBuild = render::SceneOptimizationEnabled();

 private:
  std::atomic<std::uint64_t> framesPresented_ = 0;
  std::atomic<std::int64_t> lastPresentTime_ = 0;  // steady nanoseconds; 0 never
  mutable std::mutex selectionMutex_;
  SceneBackendSelection selection_;
};

}  // namespace zadaradud
