#include "Scene/Timer/ThreadTimer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <condition_variable>
#include <functional>
#include <future>
#include <optional>
#include <stdexcept>
#include <vector>

#include "Utils/Testing.h"

namespace zadaradud {
namespace {

using namespace std::chrono_literals;
using std::chrono::milliseconds;
using Clock = ThreadTimer::Clock;

class ThreadTimerTest : public ::testing::Test {
 protected:
  // Milliseconds from the start of the test to the beginning of each of the first `count` ticks; fewer when the rest
  // doesn't come in time.
  std::vector<int> Ticks(std::size_t count, milliseconds patience = 5s) {
    std::unique_lock lock(mutex_);
    changed_.wait_for(lock, patience, [&] { return ticks_.size() >= count; });
    return ticks_;
  }
  int Now() const { return static_cast<int>(std::chrono::duration_cast<milliseconds>(Clock::now() - start_).count()); }

  const Clock::time_point start_ = Clock::now();
  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<int> ticks_;
  std::function<void(std::size_t)> during_;
  ThreadTimer timer_{[this] {
    std::size_t number;
    {
      const std::lock_guard lock(mutex_);
      ticks_.push_back(Now());
      number = ticks_.size();
      changed_.notify_all();
    }
    if (during_) during_(number);
  }};
};

// How far ticks may come late on a busy machine; never do they come early.
constexpr int kLate = 45;
#define EXPECT_AT(time, expected) \
  EXPECT_THAT(time, ::testing::AllOf(::testing::Ge(expected), ::testing::Le(expected + kLate)))

TEST_F(ThreadTimerTest, KeepsTheCadenceThroughALateTickAndDropsMissedOnes) {
  // The first tick returns half an interval late, the third one two and a half intervals late.
  during_ = [](std::size_t number) { std::this_thread::sleep_for(number == 1 ? 150ms : number == 3 ? 250ms : 0ms); };
  timer_.SetInterval(100ms);
  timer_.Start();
  const auto ticks = Ticks(5);
  ASSERT_GE(ticks.size(), 5u);
  EXPECT_AT(ticks[0], 100);
  EXPECT_AT(ticks[1], ticks[0] + 149);
  EXPECT_AT(ticks[2], 300);
  EXPECT_AT(ticks[3], ticks[2] + 249);
  EXPECT_AT(ticks[4], ticks[3] + 99);
}

TEST_F(ThreadTimerTest, SleepsWhileIdleUntilAsked) {
  timer_.SetInterval(1ms);
  timer_.SetMinInterval(100ms);
  timer_.SetIdle(true);
  timer_.Start();
  EXPECT_THAT(Ticks(1, 50ms), ::testing::IsEmpty());
  int asked = Now();
  timer_.WakeOnce();
  EXPECT_AT(Ticks(1).at(0), asked);
  timer_.WakeOnce();
  EXPECT_AT(Ticks(2).at(1), Ticks(1)[0] + 99);
  asked = Now();
  timer_.FireNow();
  EXPECT_AT(Ticks(3).at(2), asked);
  timer_.WakeAt(start_);
  EXPECT_AT(Ticks(4).at(3), Ticks(3)[2] + 99);
  asked = Now();
  timer_.WakeAt(Clock::now() + 200ms);
  EXPECT_AT(Ticks(5).at(4), asked + 199);
  EXPECT_EQ(Ticks(6, 50ms).size(), 5u);
}

TEST_F(ThreadTimerTest, IgnoresWakeOnceWhereTicksComeAsFast) {
  timer_.SetInterval(200ms);
  timer_.SetMinInterval(200ms);
  timer_.Start();
  timer_.WakeOnce();
  EXPECT_AT(Ticks(1).at(0), 200);
}

TEST_F(ThreadTimerTest, LeavingIdleStartsAnewWithoutOldRequests) {
  timer_.SetInterval(300ms);
  timer_.SetIdle(true);
  timer_.Start();
  timer_.WakeAt(Clock::now() + 100ms);
  const int left = Now();
  timer_.SetIdle(false);
  EXPECT_AT(Ticks(1).at(0), left + 299);
}

TEST_F(ThreadTimerTest, StopsAndRestartsFromWithinItsTick) {
  testing::LogCapture log;
  during_ = [&](std::size_t number) {
    timer_.Stop();
    if (number == 1) timer_.Start();
    throw std::runtime_error("no frame");
  };
  timer_.SetInterval(5ms);
  timer_.Start();
  EXPECT_EQ(Ticks(2).size(), 2u);
  EXPECT_EQ(Ticks(3, 50ms).size(), 2u);
  EXPECT_FALSE(timer_.Running());
  EXPECT_EQ(log.Take().at(0), "1 ThreadTimer: tick failed: no frame");
  timer_.Start();
  EXPECT_EQ(Ticks(3).size(), 3u);
}

TEST_F(ThreadTimerTest, StopsWhileItsTickStopsAndStartsItToo) {
  std::promise<void> in_tick;
  during_ = [&](std::size_t number) {
    if (number > 1) return;
    in_tick.set_value();
    std::this_thread::sleep_for(50ms);  // by now the other thread waits for this tick
    timer_.Stop();
    timer_.Start();
  };
  timer_.SetInterval(1ms);
  timer_.Start();
  in_tick.get_future().wait();
  timer_.Stop();
  EXPECT_FALSE(timer_.Running());
  EXPECT_EQ(Ticks(2, 20ms).size(), 1u);
  timer_.Start();
  EXPECT_GE(Ticks(2).size(), 2u);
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
  EXPECT_EQ(destroyed.get_future().wait_for(5s), std::future_status::ready);
}

}  // namespace
}  // namespace zadaradud
