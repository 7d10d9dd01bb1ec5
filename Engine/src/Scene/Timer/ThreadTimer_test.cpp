#include "Scene/Timer/ThreadTimer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <condition_variable>
#include <functional>
#include <future>
#include <mutex>
#include <optional>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include "Utils/Testing.h"

namespace zadaradud {
namespace {

using namespace std::chrono_literals;
using std::chrono::milliseconds;
using Clock = ThreadTimer::Clock;

// A timer that notes when its ticks begin. Times are in milliseconds since it was made.
class Recorded {
  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<int> ticks_;

 public:
  // The first `count` ticks; fewer when the rest doesn't come in time.
  std::vector<int> Ticks(std::size_t count, milliseconds patience = testing::Patience()) {
    std::unique_lock lock(mutex_);
    changed_.wait_for(lock, patience, [&] { return ticks_.size() >= count; });
    return ticks_;
  }
  int Now() const { return static_cast<int>(std::chrono::duration_cast<milliseconds>(Clock::now() - start).count()); }

  // Notes a tick that didn't come when it was due.
  void ExpectAt(int tick, int due) {
    constexpr int kLate = 45;
    if (tick < due || tick > due + kLate) wrong += std::to_string(tick) + " instead of " + std::to_string(due) + "; ";
  }
  std::string wrong;

  const Clock::time_point start = Clock::now();
  std::function<void(std::size_t)> during;  // what each tick does, by its number
  ThreadTimer timer{[this] {
    std::size_t number;
    {
      const std::lock_guard lock(mutex_);
      ticks_.push_back(Now());
      number = ticks_.size();
      changed_.notify_all();
    }
    if (during) during(number);
  }};
};

// A busy machine delays a tick now and then, so the scene is played again until all of them come when they are due.
// With a timer that counts wrongly that never happens.
void PlayUntilOnTime(const std::function<void(Recorded&)>& scene) {
  std::string wrong;
  for (int attempt = 0; attempt < 50; ++attempt) {
    Recorded recorded;
    scene(recorded);
    if (recorded.wrong.empty()) return;
    wrong = recorded.wrong;
  }
  ADD_FAILURE() << "ticks at " << wrong;
}

TEST(ThreadTimer, KeepsTheCadenceThroughALateTickAndDropsMissedOnes) {
  PlayUntilOnTime([](Recorded& recorded) {
    // The first tick returns half an interval late, the third one two and a half intervals late.
    recorded.during = [](std::size_t number) {
      std::this_thread::sleep_for(number == 1 ? 150ms : number == 3 ? 250ms : 0ms);
    };
    recorded.timer.SetInterval(100ms);
    recorded.timer.Start();
    const auto ticks = recorded.Ticks(5);
    recorded.ExpectAt(ticks.at(0), 100);
    recorded.ExpectAt(ticks.at(1), ticks[0] + 149);
    recorded.ExpectAt(ticks.at(2), 300);
    recorded.ExpectAt(ticks.at(3), ticks[2] + 249);
    recorded.ExpectAt(ticks.at(4), ticks[3] + 99);
  });
}

TEST(ThreadTimer, SleepsWhileIdleUntilAsked) {
  PlayUntilOnTime([](Recorded& recorded) {
    ThreadTimer& timer = recorded.timer;
    const auto tick = [&](std::size_t number) { return recorded.Ticks(number).at(number - 1); };
    timer.SetInterval(1ms);
    timer.SetMinInterval(100ms);
    timer.SetIdle(true);
    timer.Start();
    EXPECT_THAT(recorded.Ticks(1, 50ms), ::testing::IsEmpty());
    int asked = recorded.Now();
    timer.WakeOnce();
    recorded.ExpectAt(tick(1), asked);
    timer.WakeOnce();
    recorded.ExpectAt(tick(2), tick(1) + 99);
    asked = recorded.Now();
    timer.FireNow();
    recorded.ExpectAt(tick(3), asked);
    timer.WakeAt(recorded.start);
    recorded.ExpectAt(tick(4), tick(3) + 99);
    asked = recorded.Now();
    timer.WakeAt(Clock::now() + 200ms);
    recorded.ExpectAt(tick(5), asked + 199);
    EXPECT_EQ(recorded.Ticks(6, 50ms).size(), 5u);
  });
}

TEST(ThreadTimer, IgnoresWakeOnceWhereTicksComeAsFast) {
  PlayUntilOnTime([](Recorded& recorded) {
    recorded.timer.SetInterval(200ms);
    recorded.timer.SetMinInterval(200ms);
    recorded.timer.Start();
    recorded.timer.WakeOnce();
    recorded.ExpectAt(recorded.Ticks(1).at(0), 200);
  });
}

TEST(ThreadTimer, LeavingIdleStartsAnewWithoutOldRequests) {
  PlayUntilOnTime([](Recorded& recorded) {
    recorded.timer.SetInterval(300ms);
    recorded.timer.SetIdle(true);
    recorded.timer.Start();
    recorded.timer.WakeAt(Clock::now() + 100ms);
    const int left = recorded.Now();
    recorded.timer.SetIdle(false);
    recorded.ExpectAt(recorded.Ticks(1).at(0), left + 299);
  });
}

TEST(ThreadTimer, StopsAndRestartsFromWithinItsTick) {
  testing::LogCapture log;
  Recorded recorded;
  ThreadTimer& timer = recorded.timer;
  recorded.during = [&](std::size_t number) {
    timer.Stop();
    if (number == 1) timer.Start();
    throw std::runtime_error("no frame");
  };
  timer.SetInterval(5ms);
  timer.Start();
  EXPECT_EQ(recorded.Ticks(2).size(), 2u);
  EXPECT_EQ(recorded.Ticks(3, 50ms).size(), 2u);
  while (timer.Running()) std::this_thread::yield();
  EXPECT_EQ(log.Take().at(0), "1 ThreadTimer: tick failed: no frame");
  timer.Start();
  EXPECT_EQ(recorded.Ticks(3).size(), 3u);
}

TEST(ThreadTimer, StopsWhileItsTickStopsAndStartsItToo) {
  Recorded recorded;
  ThreadTimer& timer = recorded.timer;
  std::promise<void> in_tick;
  recorded.during = [&](std::size_t number) {
    if (number > 1) return;
    in_tick.set_value();
    while (timer.Running()) std::this_thread::yield();  // then the other thread waits for this tick
    timer.Stop();
    timer.Start();
  };
  timer.SetInterval(1ms);
  timer.Start();
  in_tick.get_future().wait();
  timer.Stop();
  EXPECT_FALSE(timer.Running());
  EXPECT_EQ(recorded.Ticks(2, 20ms).size(), 1u);
  timer.Start();
  EXPECT_GE(recorded.Ticks(2).size(), 2u);
}

TEST(ThreadTimer, MayBeDestroyedByItsTick) {
  std::promise<void> destroyed;
  std::optional<ThreadTimer> timer;
  timer.emplace([&] {
    timer.reset();
    destroyed.set_value();
  });
  timer->SetInterval(1ms);
  timer->Start();
  destroyed.get_future().wait();
}

}  // namespace
}  // namespace zadaradud
