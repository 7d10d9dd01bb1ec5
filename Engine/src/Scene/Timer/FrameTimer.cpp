#include "Scene/Timer/FrameTimer.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace zadaradud {

using std::chrono::duration_cast;
using std::chrono::microseconds;
using std::chrono::nanoseconds;
using std::chrono::seconds;

namespace {

constexpr seconds kLongestInterval{5};
constexpr seconds kLongestFrame{5};
constexpr std::uint16_t kDefaultFps = 30;

// A frame that the display would show for several of its periods is held until shortly before the last of them ends.
nanoseconds HoldFor(nanoseconds ideal, nanoseconds refresh) {
  if (refresh <= nanoseconds(0)) return nanoseconds(0);
  // An ideal period a hair short of a whole number of refreshes counts as that number.
  const auto refreshes = (ideal + microseconds(1)) / refresh;
  return refreshes >= 2 ? refreshes * refresh - refresh / 4 : nanoseconds(0);
}

}  // namespace

FrameTimer::FrameTimer(std::function<void()> frame) : frame_(std::move(frame)), timer_([this] { OnTick(); }) {
  ApplyIdealPeriod();
  ForgetFrameTimes();
}

void FrameTimer::SetCallback(std::function<void()> frame) {
  if (!timer_.Running()) frame_ = std::move(frame);
}

void FrameTimer::Run() {
  if (timer_.Running()) return;
  ForgetFrameTimes();
  restarted_ = true;
  outstanding_ = 0;
  skipped_tick_ = kNever;
  ResolveInterval();
  timer_.Start();
}

void FrameTimer::SetRequiredFps(std::uint16_t rate) {
  required_fps_ = rate ? rate : kDefaultFps;
  ApplyIdealPeriod();
}

void FrameTimer::SetDisplayRefreshPeriod(nanoseconds period) {
  refresh_period_ = std::max(period, nanoseconds(0));
  ApplyIdealPeriod();
}

void FrameTimer::ApplyIdealPeriod() {
  const std::lock_guard lock(configuration_);
  const std::int64_t rate = required_fps_;
  const nanoseconds refresh = refresh_period_;
  const nanoseconds ideal = std::max(nanoseconds((1'000'000'000 + rate - 1) / rate), refresh);
  ideal_period_ = ideal;
  present_hold_ = HoldFor(ideal, refresh);
  timer_.SetMinInterval(ideal);
  ResolveInterval();
}

void FrameTimer::ResolveInterval() {
  const nanoseconds ideal = ideal_period_;
  const microseconds wanted = demand_interval_;
  const nanoseconds interval = wanted > ideal ? std::min<nanoseconds>(wanted, kLongestInterval) : ideal;
  tick_interval_ = interval;
  if (RendererCounters* counters = counters_) {
    counters->Set(RendererCounters::timerIntervalMicros, duration_cast<microseconds>(interval).count());
    counters->Set(RendererCounters::frameDemandMicros, wanted.count());
  }
  timer_.SetInterval(interval);
}

void FrameTimer::SetFrameDemand(FrameDemand demand) {
  using Mode = FrameDemand::Mode;
  const microseconds interval = std::max(demand.interval, microseconds(0));
  const Mode old_mode = demand_mode_.exchange(demand.mode);
  const microseconds old_interval = demand_interval_.exchange(interval);
  timer_.SetIdle(demand.mode != Mode::Continuous);
  if (demand.mode == Mode::Continuous && (old_mode != Mode::Continuous || old_interval != interval)) {
    ResolveInterval();
  } else if (demand.mode == Mode::WakeAt) {
    timer_.WakeAt(demand.wakeTime);
  }
}

void FrameTimer::RequestFrame() {
  if (!timer_.Running()) return;
  frame_requested_ = true;
  timer_.WakeOnce();
}

void FrameTimer::OnTick() {
  int none = 0;
  const bool fires = frame_ && outstanding_.compare_exchange_strong(none, 1);
  if (fires) frame_was_requested_ = frame_requested_.exchange(false);
  if (frame_) skipped_tick_ = fires ? kNever : Clock::now();
  if (RendererCounters* counters = counters_) {
    counters->Add(RendererCounters::timerTicks);
    counters->Add(fires ? RendererCounters::timerFramesPosted : RendererCounters::timerTicksSkipped);
  }
  ResolveInterval();
  if (fires) frame_();
}

void FrameTimer::FrameBegin(Clock::time_point now) {
  const microseconds elapsed = duration_cast<microseconds>(now - last_begin_);
  const bool measured = !restarted_.exchange(false) && elapsed <= SuspensionThreshold();
  since_last_frame_ = measured ? elapsed : IdealStep();
  last_begin_ = now;
}

void FrameTimer::FrameEnd(Clock::time_point now) {
  const microseconds duration = duration_cast<microseconds>(now - last_begin_);
  if (duration <= kLongestFrame) {
    AddFrameTime(duration);
  } else {
    ForgetFrameTimes();
    restarted_ = true;
  }
  for (int open = outstanding_; open > 0 && !outstanding_.compare_exchange_weak(open, open - 1);) {
  }

  const Clock::time_point skipped = skipped_tick_.exchange(kNever);
  if (skipped != kNever && now >= skipped && now - skipped <= tick_interval_.load() / 4) {
    timer_.FireNow();
  } else if (frame_requested_ && timer_.Running()) {
    timer_.WakeOnce();
  }
}

microseconds FrameTimer::SuspensionThreshold() const {
  return std::max<microseconds>(duration_cast<microseconds>(3 * tick_interval_.load()), seconds(5));
}

void FrameTimer::AddFrameTime(microseconds duration) {
  const std::lock_guard lock(window_mutex_);
  window_[oldest_] = duration;
  oldest_ = (oldest_ + 1) % kWindow;
  frame_time_ = std::accumulate(window_.begin(), window_.end(), microseconds(0)) / kWindow;
}

void FrameTimer::ForgetFrameTimes() {
  const std::lock_guard lock(window_mutex_);
  window_.fill(IdealStep());
  frame_time_ = since_last_frame_ = IdealStep();
}

}  // namespace zadaradud
