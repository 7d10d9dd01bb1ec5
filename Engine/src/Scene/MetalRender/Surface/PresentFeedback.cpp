#include "Scene/MetalRender/Surface/PresentFeedback.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Scene/MetalRender/Surface/DisplayRefreshPeriod.h"
#include "Utils/RendererCounters.h"

namespace zadaradud {

void PresentFeedback::Watch(gpu::Drawable& drawable, RendererCounters* counters, std::uint32_t displayId) {
  if (!counters || !RendererCounters::s_enabled.load(std::memory_order_relaxed)) return watchedDisplay_.reset();
  if (std::exchange(watchedDisplay_, displayId) != displayId)
    Restart(counters, std::chrono::duration<double>(metal::DisplayRefreshPeriod(displayId)).count());
  drawable.onPresented(
      [self = shared_from_this(), sequence = Sequence()](double time) { self->Record(time, sequence); });
}

void PresentFeedback::Detach() {
  watchedDisplay_.reset();
  const std::lock_guard lock(mutex_);
  counters_ = nullptr;
}

std::uint64_t PresentFeedback::Restart(RendererCounters* counters, double interval) {
  const std::lock_guard lock(mutex_);
  counters_ = counters;
  expectedInterval_ = std::isfinite(interval) && interval > 0 ? interval : 0;
  lastPresentedTime_ = 0;
  if (counters_)
    counters_->Set(RendererCounters::refreshPeriodMicros,
                   static_cast<std::uint64_t>(std::llround(expectedInterval_ * 1e6)));
  return ++sequence_;
}

std::uint64_t PresentFeedback::Sequence() const {
  const std::lock_guard lock(mutex_);
  return sequence_;
}

void PresentFeedback::Record(double time, std::uint64_t sequence) {
  const std::lock_guard lock(mutex_);
  if (!counters_ || (sequence != 0 && sequence != sequence_)) return;
  if (!(time > 0)) return counters_->Add(RendererCounters::presentsUntimed);
  counters_->Add(RendererCounters::presentsTimed);
  if (lastPresentedTime_ > 0 && lastPresentedTime_ < time && expectedInterval_ > 0) {
    const double intervals = (time - lastPresentedTime_) / expectedInterval_;
    counters_->Add(intervals < 1.5   ? RendererCounters::presentsOnCadence
                   : intervals < 2.5 ? RendererCounters::presentsOneLate
                                     : RendererCounters::presentsTwoLate);
  }
  lastPresentedTime_ = std::max(lastPresentedTime_, time);
}

}  // namespace zadaradud
