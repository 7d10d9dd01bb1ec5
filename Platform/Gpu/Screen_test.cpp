// Layers, their screens and their windows.
#include <SDL.h>
#include <SDL_vulkan.h>

#include <array>
#include <chrono>
#include <future>
#include <thread>

#include "Platform/Dispatch/MainQueue.h"
#include "Platform/Dispatch/NotificationCentre.h"
#include "Platform/Gpu/Layer.h"
#include "Platform/Gpu/TestShaders.h"
#include "Platform/Gpu/Window.h"

#include <gtest/gtest.h>

namespace gpu {
namespace {

// Fills the layer's next picture with one colour; answers when it was shown.
std::future<double> show(Layer& layer, Queue& queue, std::array<double, 4> colour, double minimumSeconds = 0) {
  auto shown = std::make_shared<std::promise<double>>();
  const auto drawable = layer.nextDrawable();
  if (!drawable) throw std::runtime_error("no drawable");
  drawable->onPresented([shown](double seconds) { shown->set_value(seconds); });
  const auto buffer = queue.commandBuffer();
  buffer->render({.color = {.texture = drawable->texture(), .load = Load::Clear, .clear = colour}})->end();
  buffer->present(drawable, minimumSeconds);
  buffer->commit();
  return shown->get_future();
}

TEST(Screen, ShowsTheLayersPicturesAndGivesThemBack) {
  const auto device = systemDevice();
  const auto queue = device->makeQueue();
  const auto screen = makeScreen({.id = 11});
  const auto layer = makeLayer(screen, 10, 6, 1.5);
  EXPECT_FALSE(layer->nextDrawable()) << "a layer without a device";
  layer->setDevice(device);
  uint32_t width = 9, height = 9;
  EXPECT_TRUE(screen->picture(*layer, width, height).empty());

  EXPECT_GT(show(*layer, *queue, {1, 0.5, 0, 1}).get(), 0);
  const auto picture = screen->picture(*layer, width, height);
  EXPECT_EQ(width, 15u);
  EXPECT_EQ(height, 9u);
  ASSERT_EQ(picture.size(), 15u * 9 * 4);
  EXPECT_EQ(picture[0], std::byte(0));  // blue comes first
  EXPECT_EQ(picture[2], std::byte(255));

  layer->setOutput({.format = Format::RGBA16F, .space = ColorSpace::ExtendedLinearSRGB, .extendedRange = true});
  show(*layer, *queue, {2, 2, 2, 1}).get();
  EXPECT_EQ(screen->picture(*layer, width, height).size(), 15u * 9 * 8);
}

TEST(Screen, AMinimumTimeHoldsThePictureBefore) {
  const auto device = systemDevice();
  const auto queue = device->makeQueue();
  const auto layer = makeLayer(makeScreen({.id = 12, .refreshHz = 60}), 4, 4, 1);
  layer->setDevice(device);
  std::vector<std::future<double>> shown;
  for (int i = 0; i < 6; ++i) shown.push_back(show(*layer, *queue, {}, 0.033));
  double last = shown[0].get(), shortest = 100;
  for (size_t i = 1; i < shown.size(); ++i) {
    const double now = shown[i].get();
    const double ticks = (now - last) * 60;
    EXPECT_NEAR(ticks, std::round(ticks), 0.01);
    shortest = std::min(shortest, std::round(ticks));
    last = now;
  }
  EXPECT_GE(shortest, 2);
  EXPECT_LE(shortest, 10) << "even on a busy machine";
}

TEST(Screen, ThreeDrawablesAreAllThereAre) {
  const auto device = systemDevice();
  const auto layer = makeLayer(makeScreen({.id = 13}), 4, 4, 1);
  layer->setDevice(device);
  const auto first = layer->nextDrawable(), second = layer->nextDrawable();
  auto third = layer->nextDrawable();
  ASSERT_TRUE(first && second && third);
  EXPECT_FALSE(layer->nextDrawable());
  third = nullptr;  // never presented
  EXPECT_TRUE(layer->nextDrawable());
}

TEST(Screen, APictureThatNobodySeesHasNoTime) {
  const auto device = systemDevice();
  const auto queue = device->makeQueue();
  const auto blind = makeLayer(nullptr, 4, 4, 1);
  blind->setDevice(device);
  EXPECT_EQ(show(*blind, *queue, {}).get(), 0);

  // The second one is still waiting when its layer goes.
  auto layer = makeLayer(makeScreen({.id = 14}), 4, 4, 1);
  layer->setDevice(device);
  EXPECT_GT(show(*layer, *queue, {}).get(), 0);
  auto late = show(*layer, *queue, {}, 100);
  queue->commandBuffer()->commit();
  layer = nullptr;
  EXPECT_EQ(late.get(), 0);
}

TEST(Screen, IsKnownByItsIdAndTellsWhenItChanges) {
  EXPECT_FALSE(screen(15));
  auto made = makeScreen({.id = 15, .refreshHz = 75});
  EXPECT_EQ(screen(15), made);

  int heard = 0;
  const auto observation = dispatch::notificationCentre().observe(std::string(kScreenParametersChanged), nullptr,
                                                                  [&](const auto&) { ++heard; });
  std::thread([&] { made->setInfo({.id = 99, .refreshHz = 120, .headroom = 2}); }).join();
  dispatch::mainQueue().pump();
  EXPECT_EQ(heard, 1);
  EXPECT_EQ(made->info(), (DisplayInfo{.id = 15, .refreshHz = 120, .headroom = 2}));
  made = nullptr;
  EXPECT_FALSE(screen(15));
}

TEST(Screen, AHandleLeadsToALivingLayerOnly) {
  auto layer = makeLayer(nullptr, 1, 1, 1);
  void* handle = layer.get();
  EXPECT_EQ(layerFrom(handle), layer);
  layer = nullptr;
  EXPECT_FALSE(layerFrom(handle));
  EXPECT_FALSE(layerFrom(nullptr));
}

// Needs a display; xvfb-run gives one to machines without.
TEST(Window, ShowsWhatTheLayerShows) {
  if (!std::getenv("DISPLAY")) GTEST_SKIP() << "no display";
  ASSERT_EQ(SDL_Init(SDL_INIT_VIDEO), 0) << SDL_GetError();
  SDL_Window* window = SDL_CreateWindow("Zorvane", 40, 30, 64, 48, SDL_WINDOW_VULKAN | SDL_WINDOW_BORDERLESS);
  ASSERT_TRUE(window) << SDL_GetError();
  {
    const auto device = systemDevice();
    const auto queue = device->makeQueue();
    const auto screen = makeWindowScreen({.id = 16}, device, [&](void* instance) {
      VkSurfaceKHR surface{};
      SDL_Vulkan_CreateSurface(window, static_cast<VkInstance>(instance), &surface);
      return reinterpret_cast<uint64_t>(surface);
    });
    ASSERT_TRUE(screen);
    const auto layer = makeLayer(screen, 64, 48, 1);
    layer->setDevice(device);
    for (const Format format : {Format::BGRA8, Format::BGRA8_sRGB, Format::RGBA16F}) {
      SCOPED_TRACE(int(format));
      layer->setOutput({.format = format});
      // Half of all light is byte 188 on the screen, where the layer's values are linear.
      for (int i = 0; i < 4; ++i) EXPECT_GT(show(*layer, *queue, {0.5, 1, 0, 1}).get(), 0);
      SDL_PumpEvents();
      const int half = format == Format::BGRA8 ? 128 : 188;
      std::array<uint8_t, 3> colour{};
      // The display server may still be busy with the picture.
      for (const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
           std::abs(colour[0] - half) > 1 && std::chrono::steady_clock::now() < end;) {
        FILE* shot = popen("import -silent -window root -crop 1x1+60+50 -depth 8 rgb:- 2>/dev/null", "r");
        const size_t read = fread(colour.data(), 1, colour.size(), shot);
        if (pclose(shot) || read != colour.size()) GTEST_SKIP() << "nothing here takes pictures of the screen";
      }
      EXPECT_NEAR(colour[0], half, 1);
      EXPECT_EQ(colour[1], 255);
      EXPECT_EQ(colour[2], 0);
    }
  }
  SDL_DestroyWindow(window);
  SDL_Quit();
}

}  // namespace
}  // namespace gpu
