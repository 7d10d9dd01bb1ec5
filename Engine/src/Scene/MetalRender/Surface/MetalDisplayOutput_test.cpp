#include "Scene/MetalRender/Surface/MetalDisplayOutput.h"

#include <gtest/gtest.h>

#include <cmath>
#include <thread>

#include "Platform/Dispatch/MainQueue.h"

namespace zadaradud::metal {
namespace {

class DisplayOutputTest : public ::testing::Test {
 protected:
  DisplayOutputTest() { layer->setOutput(original); }

  std::unique_ptr<MetalDisplayOutput> make(MetalDisplayCharacteristics display = {2, 4}) {
    return std::make_unique<MetalDisplayOutput>(
        layer, [display](std::uint32_t) { return display; }, [this] { ++changes; }, 1);
  }
  gpu::Format format() const { return layer->output().format; }

  const gpu::LayerOutput original{gpu::Format::RGB10A2, gpu::ColorSpace::None, false};
  const gpu::Ref<gpu::Layer> layer = gpu::makeLayer(nullptr, 4, 4, 1);
  int changes = 0;
};

TEST_F(DisplayOutputTest, GoesBeyondWhiteWhereThatIsWantedAndPossible) {
  const struct {
    bool wanted;
    MetalDisplayCharacteristics display;
    bool extended;
    float headroom;
  } cases[] = {{true, {2.5f, 4}, true, 2.5f},  {false, {2.5f, 4}, false, 1}, {true, {1, 1}, false, 1},
               {true, {0.5f, 4}, true, 1},     {true, {9, 4}, true, 4},      {true, {NAN, 4}, true, 1},
               {true, {2, INFINITY}, false, 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    changes = 0;
    auto output = make(c.display);
    output->Request(c.wanted);
    output->Request(c.wanted);
    EXPECT_EQ(format(), c.extended ? gpu::Format::RGBA16F : gpu::Format::BGRA8_sRGB);
    EXPECT_EQ(output->Extended(), c.extended);
    EXPECT_EQ(output->Headroom(), c.headroom);
    EXPECT_EQ(changes, 1);
    output = nullptr;
    EXPECT_EQ(layer->output(), original);
  }
}

TEST_F(DisplayOutputTest, FollowsTheLayerToAnotherScreen) {
  const auto bright = gpu::makeScreen({.id = 41, .headroom = 3, .potentialHeadroom = 3});
  MetalDisplayOutput output(layer, {}, {}, 0);
  output.Request(true);
  EXPECT_FALSE(output.Extended());
  output.SetDisplayId(41);
  EXPECT_EQ(output.Headroom(), 3);
  output.SetDisplayId(42);
  EXPECT_EQ(format(), gpu::Format::BGRA8_sRGB) << "no screen is known by that";
}

TEST_F(DisplayOutputTest, OfTwoOnOneLayerTheLaterOneWins) {
  auto slow = make(), older = make(), newer = make();
  older->Request(false);
  newer->Request(true);
  slow->Request(false);
  older->Request(true);
  older->Request(false);
  older = nullptr;
  slow = nullptr;
  EXPECT_EQ(format(), gpu::Format::RGBA16F);
  EXPECT_EQ(changes, 2);
  newer = nullptr;
  EXPECT_EQ(layer->output(), original) << "not what the older one had made of it";
}

TEST_F(DisplayOutputTest, LeavesTheLayerToTheMainThread) {
  auto output = make();
  std::thread([&] { output->Request(true); }).join();
  EXPECT_EQ(layer->output(), original);
  dispatch::mainQueue().pump();
  EXPECT_EQ(format(), gpu::Format::RGBA16F);

  std::thread([&] { output->Request(false), output = nullptr; }).join();
  dispatch::mainQueue().pump();
  EXPECT_EQ(layer->output(), original);
  EXPECT_EQ(changes, 1) << "a request of one that is gone does nothing";
}

}  // namespace
}  // namespace zadaradud::metal
