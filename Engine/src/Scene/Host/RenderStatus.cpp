#include "Scene/Host/RenderStatus.h"

#include <algorithm>
#include <chrono>
#include <utility>

namespace zadaradud {
namespace {

std::int64_t Now() {
  const auto now = std::chrono::steady_clock::now().time_since_epoch();
  return std::chrono::duration_cast<std::chrono::nanoseconds>(now).count();
}

}  // namespace

SceneSurfaceHealth RenderStatus::surfaceHealth() const {
  SceneSurfaceHealth report;
  report.framesDrawn = framesDrawn;
  report.framesPresented = framesPresented_;
  report.framesFailed = framesFailed;
  if (const std::int64_t last = lastPresentTime_)
    report.msSinceLastPresent = static_cast<std::uint64_t>(std::max<std::int64_t>(Now() - last, 0)) / 1'000'000;
  report.state = static_cast<std::uint32_t>(health.load());
  return report;
}

SceneBackendSelection RenderStatus::backendSelection() const {
  const std::lock_guard lock(selectionMutex_);
  return selection_;
}

void RenderStatus::framePresented() {
  ++framesPresented_;
  lastPresentTime_ = std::max<std::int64_t>(Now(), 1);
}

void RenderStatus::setBackendSelection(SceneBackendSelection selection) {
  const std::lock_guard lock(selectionMutex_);
  selection_ = std::move(selection);
}

}  // namespace zadaradud
