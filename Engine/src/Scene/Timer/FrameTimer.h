// Paces the frames of one wallpaper: says when to draw the next one, and how far the scene's time moves on with it.
//
// The timer's own thread calls the frame callback, which has a frame drawn elsewhere. That is bracketed with FrameBegin
// and FrameEnd on the thread that draws, and until it ends no other frame is asked for: a tick in between is skipped,
// and made good at once when the frame ends soon after.
#pragma once

#include <array>
#include <atomic>
#include <chrono>
#include <cstdint>
#include <functional>
#include <mutex>

#include "Scene/Timer/ThreadTimer.h"
#include "Utils/RendererCounters.h"

namespace zadaradud {

class FrameTimer {
 public:
  using Clock = ThreadTimer::Clock;
  using microseconds = std::chrono::microseconds;
  using nanoseconds = std::chrono::nanoseconds;

  // How often the scene needs frames, within the required rate.
  struct FrameDemand {
    enum class Mode : std::uint8_t { Continuous = 0, Idle = 1, WakeAt = 2 };
    Mode mode = Mode::Continuous;
    microseconds interval{0};      // Continuous: no faster than this, at most 5 s
    Clock::time_point wakeTime{};  // WakeAt: idle until then
  };

  explicit FrameTimer(std::function<void()> frame = {});

  // Ignored while running.
  void SetCallback(std::function<void()> frame);
  // Not owned; null for none.
  void SetCounters(RendererCounters* counters) { counters_ = counters; }

  void Run();
  void Stop() { timer_.Stop(); }
  bool Running() const { return timer_.Running(); }
  bool Idle() const { return timer_.Idle(); }

  void SetRequiredFps(std::uint16_t rate);  // 0 means 30
  std::uint16_t RequiredFps() const { return required_fps_; }
  // No frames come faster than the display shows them; 0 when that is not known.
  void SetDisplayRefreshPeriod(nanoseconds period);

  void SetFrameDemand(FrameDemand demand);
  // One frame soon, even when idle.
  void RequestFrame();
  // Whether somebody had requested the frame that is being drawn. Between FrameBegin and FrameEnd.
  bool FrameWasRequested() const { return frame_was_requested_; }

  void FrameBegin(Clock::time_point now = Clock::now());
  void FrameEnd(Clock::time_point now = Clock::now());

  // Seconds since the frame before this one began; a whole ideal period after a start or a long gap.
  double IdeaTime() const { return std::chrono::duration<double>(since_last_frame_.load()).count(); }
  // Seconds that the last few frames took to draw, on average.
  double FrameTime() const { return std::chrono::duration<double>(frame_time_.load()).count(); }
  // The time between two frames at the required rate.
  microseconds IdealStep() const { return std::chrono::duration_cast<microseconds>(ideal_period_.load()); }
  nanoseconds TickInterval() const { return tick_interval_; }
  // How long each frame is to stay on a display that refreshes more often than we draw; 0 for no hold.
  nanoseconds PresentHold() const { return present_hold_; }
  // Frames further apart than this don't count as one movement.
  microseconds SuspensionThreshold() const;

  // The timer thread's tick.
  void OnTick();

 private:
  static constexpr std::size_t kWindow = 5;
  static constexpr Clock::time_point kNever = Clock::time_point::min();

  void ApplyIdealPeriod();
  void ResolveInterval();
  void AddFrameTime(microseconds duration);
  void ForgetFrameTimes();

  std::function<void()> frame_;
  std::atomic<RendererCounters*> counters_{nullptr};

  std::mutex configuration_;
  std::atomic<std::uint16_t> required_fps_{30};
  std::atomic<nanoseconds> refresh_period_{nanoseconds(0)};
  std::atomic<nanoseconds> ideal_period_{nanoseconds(0)};
  std::atomic<nanoseconds> present_hold_{nanoseconds(0)};
  std::atomic<nanoseconds> tick_interval_{nanoseconds(0)};
  std::atomic<FrameDemand::Mode> demand_mode_{FrameDemand::Mode::Continuous};
  std::atomic<microseconds> demand_interval_{microseconds(0)};

  std::atomic<bool> restarted_{true};
  std::atomic<bool> frame_requested_{false};
  std::atomic<bool> frame_was_requested_{false};
  std::atomic<int> outstanding_{0};
  std::atomic<Clock::time_point> skipped_tick_{kNever};

  Clock::time_point last_begin_{};  // the drawing thread's own
  std::atomic<microseconds> since_last_frame_{microseconds(0)};
  std::mutex window_mutex_;
  std::array<microseconds, kWindow> window_{};  // the last frames' durations, in a ring
  std::size_t oldest_ = 0;
  std::atomic<microseconds> frame_time_{microseconds(0)};

  ThreadTimer timer_;  // last, so that its thread ends before anything else goes
};

}  // namespace zadaradud
