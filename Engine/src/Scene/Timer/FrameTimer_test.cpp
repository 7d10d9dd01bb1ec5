#include "Scene/Timer/FrameTimer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <condition_variable>
#include <filesystem>
#include <mutex>
#include <sstream>
#include <thread>

#include "Utils/Testing.h"

namespace zadaradud {
namespace {

using namespace std::chrono_literals;
using std::chrono::microseconds;
using std::chrono::nanoseconds;
using Clock = FrameTimer::Clock;
using Mode = FrameTimer::FrameDemand::Mode;

TEST(FrameTimer, DerivesItsPeriodsFromRateAndDisplay) {
  const struct {
    int fps;
    std::int64_t refresh, interval, hold;
  } cases[] = {
      {30, 0, 33333334, 0},        {0, 16666667, 33333334, 29166668}, {30, 8333334, 33333334, 31250003},
      {60, 16666667, 16666667, 0}, {120, 16666667, 16666667, 0},      {65535, -5, 15260, 0},
  };
  for (const auto& [fps, refresh, interval, hold] : cases) {
    FrameTimer timer;
    timer.SetRequiredFps(static_cast<std::uint16_t>(fps));
    timer.SetDisplayRefreshPeriod(nanoseconds(refresh));
    EXPECT_EQ(timer.TickInterval().count(), interval) << fps;
    EXPECT_EQ(timer.IdealStep().count(), interval / 1000) << fps;
    EXPECT_EQ(timer.PresentHold().count(), hold) << fps;
  }
}

TEST(FrameTimer, SlowsDownToWhatTheSceneDemands) {
  FrameTimer timer;
  const std::pair<microseconds, nanoseconds> cases[] = {
      {2s, 2s}, {9s, 5s}, {10ms, 33333334ns}, {-1us, 33333334ns}, {34ms, 34ms}};
  for (const auto& [demand, interval] : cases) {
    timer.SetFrameDemand({.interval = demand});
    EXPECT_EQ(timer.TickInterval(), interval);
  }
  timer.SetFrameDemand({.mode = Mode::Idle});
  EXPECT_TRUE(timer.Idle());
  timer.SetFrameDemand({.interval = 1s});
  EXPECT_FALSE(timer.Idle());
  EXPECT_EQ(timer.TickInterval(), 1s);
  EXPECT_EQ(timer.SuspensionThreshold(), 5s);
  timer.SetFrameDemand({.interval = 3s});
  EXPECT_EQ(timer.SuspensionThreshold(), 9s);
}

TEST(FrameTimer, MeasuresFramesButNotGaps) {
  FrameTimer timer;
  const Clock::time_point start = Clock::now();
  timer.FrameBegin(start);
  EXPECT_DOUBLE_EQ(timer.IdeaTime(), 0.033333);
  timer.FrameEnd(start + 13333us);
  EXPECT_DOUBLE_EQ(timer.FrameTime(), (4 * 33333 + 13333) / 5 * 1e-6);
  timer.FrameBegin(start + 50ms);
  EXPECT_DOUBLE_EQ(timer.IdeaTime(), 0.05);
  timer.FrameBegin(start + 5060ms);
  EXPECT_DOUBLE_EQ(timer.IdeaTime(), 0.033333);
  // A frame that took more than five seconds says nothing about the next ones.
  timer.FrameEnd(start + 11s);
  EXPECT_DOUBLE_EQ(timer.FrameTime(), 0.033333);
  timer.FrameBegin(start + 11s);
  EXPECT_DOUBLE_EQ(timer.IdeaTime(), 0.033333);
}

TEST(FrameTimer, CountsOnlyWhileTheSwitchIsOn) {
  RendererCounters counters;
  FrameTimer timer([] {});
  timer.SetCounters(&counters);
  timer.OnTick();
  timer.FrameEnd();
  EXPECT_EQ(counters.Get(RendererCounters::timerTicks), 0u);
  RendererCounters::s_enabled = true;
  timer.OnTick();
  timer.OnTick();
  RendererCounters::s_enabled = false;
  EXPECT_EQ(counters.Get(RendererCounters::timerTicks), 2u);
  EXPECT_EQ(counters.Get(RendererCounters::timerFramesPosted), 1u);
  EXPECT_EQ(counters.Get(RendererCounters::timerTicksSkipped), 1u);
  EXPECT_EQ(counters.Get(RendererCounters::timerIntervalMicros), 33333u);
}

// Draws what a frame timer asks for, on a thread of its own.
class Painter {
 public:
  explicit Painter(std::chrono::milliseconds effort) : effort_(effort) {
    timer_.SetCallback([this] {
      const std::lock_guard lock(mutex_);
      overlaps_ += asked_;
      asked_ = true;
      changed_.notify_all();
    });
  }
  ~Painter() {
    timer_.Stop();
    {
      const std::lock_guard lock(mutex_);
      done_ = true;
    }
    changed_.notify_all();
    thread_.join();
  }

  FrameTimer& timer() { return timer_; }
  int frames() const { return frames_; }
  int overlaps() const { return overlaps_; }

 private:
  void Paint() {
    std::unique_lock lock(mutex_);
    while (changed_.wait(lock, [&] { return asked_ || done_; }), !done_) {
      lock.unlock();
      timer_.FrameBegin();
      std::this_thread::sleep_for(effort_);
      ++frames_;
      lock.lock();
      asked_ = false;
      lock.unlock();
      timer_.FrameEnd();
      lock.lock();
    }
  }

  const std::chrono::milliseconds effort_;
  std::mutex mutex_;
  std::condition_variable changed_;
  bool asked_ = false, done_ = false;
  std::atomic<int> frames_ = 0, overlaps_ = 0;
  FrameTimer timer_;
  std::thread thread_{[this] { Paint(); }};
};

// How often the frame timers' threads of this process have woken up.
long WakeUps() {
  long count = 0;
  for (const auto& task : std::filesystem::directory_iterator("/proc/self/task")) {
    if (testing::ReadFile(task.path() / "comm") != "wp-frame-timer\n") continue;
    std::istringstream status(testing::ReadFile(task.path() / "status"));
    for (std::string word; status >> word;)
      if (word == "voluntary_ctxt_switches:") {
        long switches = 0;
        status >> switches;
        count += switches;
      }
  }
  return count;
}

TEST(FrameTimer, PacesFastAndSlowFramesForTenSeconds) {
  constexpr int kTicks = 600;
  for (int attempt = 0; attempt < 3; ++attempt) {
    Painter fast(5ms), slow(25ms);
    for (Painter* painter : {&fast, &slow}) {
      painter->timer().SetRequiredFps(60);
      painter->timer().SetDisplayRefreshPeriod(16666667ns);
      painter->timer().Run();
    }
    const auto start = Clock::now();
    int punctual = 0;  // how often a thread that does nothing else wakes up when it wants to
    for (int tick = 1; tick <= kTicks; ++tick) {
      const auto due = start + tick * 16666667ns;
      std::this_thread::sleep_until(due);
      punctual += Clock::now() - due < 2ms;
    }
    for (Painter* painter : {&fast, &slow}) painter->timer().Stop();
    const double ticks = std::chrono::duration<double>(Clock::now() - start).count() * 60;
    ASSERT_EQ(fast.overlaps() + slow.overlaps(), 0);
    if (punctual < 0.95 * kTicks) continue;
    EXPECT_THAT(fast.frames() / ticks, ::testing::AllOf(::testing::Gt(0.8), ::testing::Lt(1.01)));
    // A frame of one and a half periods is followed by the second tick after it began. Painting without pause would
    // make two thirds, waiting for the third tick one third.
    EXPECT_THAT(slow.frames() / ticks, ::testing::AllOf(::testing::Gt(0.4), ::testing::Lt(0.58)));
    return;
  }
  GTEST_SKIP() << "this machine is too busy to keep any pace";
}

TEST(FrameTimer, SleepsWhileNothingMoves) {
  Painter painter(1ms);
  FrameTimer& timer = painter.timer();
  timer.SetRequiredFps(60);
  timer.Run();
  while (painter.frames() < 3) std::this_thread::sleep_for(1ms);
  timer.SetFrameDemand({.mode = Mode::Idle});
  EXPECT_GT(WakeUps(), 0);
  bool slept = false;  // once the last frame is through
  for (int attempt = 0; attempt < 50 && !slept; ++attempt) {
    const long before = WakeUps();
    std::this_thread::sleep_for(500ms);
    slept = WakeUps() == before;
  }
  EXPECT_TRUE(slept);

  const int frames = painter.frames();
  timer.RequestFrame();
  while (painter.frames() == frames) std::this_thread::sleep_for(1ms);
  std::this_thread::sleep_for(100ms);
  EXPECT_EQ(painter.frames(), frames + 1);
}

TEST(FrameTimer, MakesGoodASkippedTickWhenTheFrameEndsSoonAfter) {
  std::atomic<int> asked = 0;
  FrameTimer timer([&] { ++asked; });
  timer.SetFrameDemand({.interval = 5s});
  timer.RequestFrame();
  timer.Run();
  const auto skipATickAndEndAfter = [&](std::chrono::milliseconds late) {
    timer.OnTick();
    timer.OnTick();
    timer.FrameBegin();
    timer.FrameEnd(Clock::now() + late);
  };
  // Soon is a quarter of the interval.
  skipATickAndEndAfter(1300ms);
  std::this_thread::sleep_for(100ms);
  EXPECT_EQ(asked, 1);
  const auto ended = Clock::now();
  skipATickAndEndAfter(0ms);
  while (asked < 3) std::this_thread::sleep_for(1ms);
  EXPECT_LT(Clock::now() - ended, 4s) << "the next regular tick";
}

}  // namespace
}  // namespace zadaradud
