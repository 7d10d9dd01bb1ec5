#include "Platform/Gpu/DisplayClock.h"

#include <semaphore>

#include "Platform/Gpu/Vulkan/Object.h"

#include <gtest/gtest.h>

namespace gpu {
namespace {

struct Picture : Labelled<ShownPicture> {
  Ref<Texture> texture() override { return nullptr; }
  void onPresented(std::function<void(double)>) override {}
  void show(double) override {}
  void neverShown() override {}
  void shown(double) override {}
};

struct CountingPainter : Painter {
  explicit CountingPainter(std::counting_semaphore<>& painted) : painted(painted) {}
  void paint(const Ref<Texture>&) override { painted.release(); }
  std::counting_semaphore<>& painted;
};

TEST(DisplayClock, PaintsAPictureOnceAndAgainWhenTheWindowLostIt) {
  std::counting_semaphore<> painted(0);
  DisplayClock clock(1000, std::make_unique<CountingPainter>(painted));
  const auto pictures = std::make_shared<PictureQueue>();
  clock.add(pictures);
  clock.repaint();  // nothing is on show yet
  pictures->add(std::make_shared<Picture>(), 0);
  clock.wake();
  painted.acquire();
  clock.wake();
  EXPECT_FALSE(painted.try_acquire_for(std::chrono::milliseconds(20)));
  clock.repaint();
  painted.acquire();
}

}  // namespace
}  // namespace gpu
