#include "Platform/Gpu/PictureQueue.h"

#include "Platform/Gpu/Vulkan/Object.h"

#include <gtest/gtest.h>

namespace gpu {
namespace {

struct TimedPicture : Labelled<ShownPicture> {
  explicit TimedPicture(std::vector<double>& times) : times(times) {}
  Ref<Texture> texture() override { return nullptr; }
  void onPresented(std::function<void(double)>) override {}
  void show(double) override {}
  void neverShown() override { shown(0); }
  void shown(double seconds) override { times.push_back(seconds); }
  std::vector<double>& times;
};

// Shows a picture a second, each finished right before its turn, behind so many that came early.
std::vector<double> timesBehind(int early, int seconds, int pause = 0) {
  std::vector<double> times;
  PictureQueue queue;
  const auto add = [&] { queue.add(std::make_shared<TimedPicture>(times), 0); };
  for (int i = 0; i < early; ++i) add();
  for (int now = 1; now <= seconds; ++now) {
    if (now != pause) add();
    queue.tick(now, 1);
  }
  return times;
}

TEST(PictureQueue, LeavesOneOutWhenAnotherWasAlwaysWaitingBehindIt) {
  std::vector<double> times = timesBehind(1, 100);
  EXPECT_EQ(std::count(times.begin(), times.end(), 0), 1);
  EXPECT_EQ(times[30], 0) << "after thirty that had one behind them";
  EXPECT_EQ(times[31], 31) << "in its place";
  times = timesBehind(2, 100);
  EXPECT_EQ(std::count(times.begin(), times.end(), 0), 2);
}

TEST(PictureQueue, ShowsOneEarlyWhenEachHadToWaitForTheOneBefore) {
  std::vector<double> times;
  PictureQueue queue;
  const auto add = [&] { queue.add(std::make_shared<TimedPicture>(times), 2); };
  add();
  for (int now = 2; now <= 100; ++now) {
    queue.tick(now, 1);
    if (now % 2 == 0) add();  // right after the tick that shows the one before
  }
  std::vector<double> stays;
  for (size_t i = 1; i < times.size(); ++i) stays.push_back(times[i] - times[i - 1]);
  EXPECT_EQ(std::count(stays.begin(), stays.end(), 1), 1);
  EXPECT_EQ(std::count(stays.begin(), stays.end(), 2), std::ssize(stays) - 1);
}

TEST(PictureQueue, ShowsAllPicturesOfADrawerThatIsOnlyNowAndThenAhead) {
  for (const std::vector<double>& times : {timesBehind(0, 100), timesBehind(1, 50, 20)})
    EXPECT_EQ(std::count(times.begin(), times.end(), 0), 0);
}

}  // namespace
}  // namespace gpu
