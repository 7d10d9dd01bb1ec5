// A thread that calls one function: at an interval, and once more whenever somebody asks for it.
//
// The cadence is fixed: a late tick doesn't shift the next one, and ticks missed by more than an interval are left out.
#pragma once

#include <chrono>
#include <functional>
#include <memory>

namespace zadaradud {

class ThreadTimer {
 public:
  using Clock = std::chrono::steady_clock;

  explicit ThreadTimer(std::function<void()> tick);
  ~ThreadTimer();
  ThreadTimer(const ThreadTimer&) = delete;
  ThreadTimer& operator=(const ThreadTimer&) = delete;

  // Everything below may be called on any thread, also from within the tick. The first tick comes after an interval.
  void Start();
  // Waits for a tick that runs on another thread. Such a tick can't start the timer anew.
  void Stop();
  bool Running() const;

  void SetInterval(std::chrono::nanoseconds interval);
  // No tick but that of FireNow comes sooner than this after the one before.
  void SetMinInterval(std::chrono::nanoseconds interval);

  // While idle, only requested ticks come. Leaving idle starts the cadence anew.
  void SetIdle(bool idle);
  bool Idle() const;

  // One tick as soon as the minimum interval allows. Without effect where the regular ticks come as fast.
  void WakeOnce();
  // One tick at that time, or as soon as allowed when it has passed. Replaces an earlier request.
  void WakeAt(Clock::time_point time);
  // One tick at once; the cadence starts anew.
  void FireNow();

 private:
  struct State;

  // The thread holds this too: a tick may destroy its timer, even before Start has returned.
  const std::shared_ptr<State> state_;
};

}  // namespace zadaradud
