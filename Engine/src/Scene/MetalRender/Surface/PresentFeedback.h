#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>

#include "Platform/Gpu/Commands.h"

namespace zadaradud {

class RendererCounters;

// Counts how regularly pictures reach the display. The drawables that are on their way share it with the renderer, and
// report from the display's thread, also after the renderer has gone.
class PresentFeedback : public std::enable_shared_from_this<PresentFeedback> {
 public:
  // On the render thread, with every drawable. Does nothing while there are no counters, or those are off.
  void Watch(gpu::Drawable& drawable, RendererCounters* counters, std::uint32_t displayId);
  // No report reaches the counters after this, until the next drawable is watched.
  void Detach();

  // Reports of earlier sequences count for nothing. The interval is the display's, in seconds; 0 when it is not known.
  std::uint64_t Restart(RendererCounters* counters, double interval);
  std::uint64_t Sequence() const;
  // When a picture was shown, in seconds; 0 for never. Sequence 0 stands for the present one.
  void Record(double time, std::uint64_t sequence);

 private:
  std::optional<std::uint32_t> watchedDisplay_;  // the render thread's own

  mutable std::mutex mutex_;
  RendererCounters* counters_ = nullptr;
  double expectedInterval_ = 0;
  double lastPresentedTime_ = 0;
  std::uint64_t sequence_ = 0;
};

}  // namespace zadaradud
