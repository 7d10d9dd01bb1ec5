#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "Platform/Dispatch/MainQueue.h"
#include "Platform/Dispatch/NotificationCentre.h"
#include "Platform/Dispatch/SerialQueue.h"
#include "Platform/Dispatch/Threads.h"

namespace dispatch {
namespace {

using namespace std::chrono_literals;

TEST(MainQueue, WakesAThreadThatSleepsElsewhere) {
  MainQueue queue;
  int wakes = 0;
  queue.setWaker([&] { ++wakes; });
  std::thread([&] { queue.runOrPost([] {}); }).join();
  queue.runOrPost([] {});
  queue.setWaker({});
  queue.post([] {});
  EXPECT_EQ(wakes, 1);
}

TEST(MainQueue, RunsTasksOfAnyThreadInOrderOnTheMainThread) {
  std::string order;
  std::thread other([&] {
    mainQueue().post([&] { order += onMainThread() ? "a" : "x"; });
    mainQueue().runOrPost([&] {
      order += "b";
      mainQueue().post([&] { order += "d"; });
      mainQueue().runOrPost([&] { order += "c"; });
    });
  });
  other.join();
  EXPECT_EQ(order, "");
  EXPECT_EQ(mainQueue().pump(), 2u);
  EXPECT_EQ(order, "abc");
  EXPECT_TRUE(mainQueue().pumpUntil([&] { return order == "abcd"; }, 1s));
  EXPECT_FALSE(mainQueue().pumpUntil([] { return false; }, 1ms));
}

TEST(SerialQueue, KeepsOrderAndWaitsForDelayedTasks) {
  std::string order, name;
  std::atomic<bool> late = false, never = false;
  std::chrono::steady_clock::time_point ran;
  {
    SerialQueue queue("a worker with a rather long name", Priority::Low);
    const auto posted = std::chrono::steady_clock::now();
    queue.postAfter(50ms, [&] {
      ran = std::chrono::steady_clock::now();
      late = true;
    });
    queue.postAfter(1h, [&] { never = true; });
    for (char c = 'a'; c <= 'z'; ++c) queue.post([&order, c] { order += c; });
    queue.post([&] { name = threadName(); });
    queue.drain();
    EXPECT_EQ(order, "abcdefghijklmnopqrstuvwxyz");
    EXPECT_EQ(name, "a worker with a rather long name");
    while (!late) std::this_thread::sleep_for(1ms);
    EXPECT_GE(ran - posted, 50ms);
  }
  EXPECT_FALSE(never);
}

TEST(NotificationCentre, FiltersByNameAndSender) {
  NotificationCentre centre;
  int sender = 0, other = 0;
  std::string heard;
  const auto all = centre.observe("moved", nullptr, [&](const Notification&) { heard += "all "; });
  auto one = centre.observe(
      "moved", &sender, [&](const Notification& n) { heard += std::get<std::string>(n.info.find("where")->second); });
  centre.post("moved", &other);
  centre.post("resized", &sender);
  centre.post("moved", &sender, {{"where", "left"}});
  one.reset();
  centre.post("moved", &sender, {{"where", "right"}});
  EXPECT_EQ(heard, "all all leftall ");
}

TEST(NotificationCentre, ObserversEndWhileOthersPost) {
  NotificationCentre centre;
  std::atomic<bool> done = false;
  std::thread poster([&] {
    while (!done) centre.post("tick");
  });
  for (int i = 0; i < 2000; ++i) {
    // The counter dies with each round: a call that came after the observation ended would touch freed memory.
    auto count = std::make_unique<int>(0);
    auto observation = centre.observe("tick", nullptr, [raw = count.get()](const Notification&) { ++*raw; });
    if (i % 2) std::this_thread::yield();
    observation.reset();
  }
  done = true;
  poster.join();
}

TEST(NotificationCentre, AHandlerMayEndItsOwnObservation) {
  NotificationCentre centre;
  int calls = 0;
  NotificationCentre::Observation once;
  once = centre.observe("tick", nullptr, [&](const Notification&) {
    ++calls;
    once.reset();
  });
  centre.post("tick");
  centre.post("tick");
  EXPECT_EQ(calls, 1);
}

}  // namespace
}  // namespace dispatch
