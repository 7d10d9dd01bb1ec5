#include "Scene/Host/SceneZadaradud.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <functional>
#include <thread>

#include "Platform/Dispatch/MainQueue.h"
#include "Platform/Gpu/ValidatedTests.h"
#include "Scene/Host/HostCallbacks.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

using namespace std::chrono_literals;

const std::filesystem::path kRoot = std::filesystem::path(ZORVANE_TESTS).parent_path();

class SceneZadaradudTest : public ::testing::Test {
 protected:
  SceneZadaradudTest() : screen(gpu::makeScreen({.id = 77})), layer(gpu::makeLayer(screen, 480, 270, 1)) {
    host.setPropertyObject("first_frame_callback",
                           std::make_shared<HostCallbacks::FirstFrame>([this] { ++firstFrames; }));
  }

  RenderInitInfo surface() const { return make_surface_info(layer, 480, 270, 0, 0, 1, false, 77); }

  SceneZadaradudConfig example() const {
    SceneZadaradudConfig config;
    config.source = (kRoot / "Examples/northern-lake/project.json").string();
    config.assetsPath = (kRoot / "Assets").string();
    config.fps = 30;
    return config;
  }

  bool waitFor(const std::function<bool()>& holds) { return dispatch::mainQueue().pumpUntil(holds, 60s); }

  gpu::Ref<gpu::Screen> screen;
  gpu::Ref<gpu::Layer> layer;
  std::atomic<int> firstFrames = 0;
  SceneZadaradud host;
};

TEST_F(SceneZadaradudTest, PlaysTheExample) {
  ASSERT_TRUE(host.init());
  ASSERT_TRUE(host.initSurface(surface()));
  ASSERT_TRUE(host.applyConfig(example()));
  ASSERT_TRUE(waitFor([&] { return firstFrames > 0; }));
  EXPECT_EQ(host.sceneBackendSelection().reason, "");
  ASSERT_TRUE(waitFor([&] { return host.surfaceHealth().framesPresented > 3; }));
  std::uint32_t width = 0, height = 0;
  const auto picture = screen->picture(*layer, width, height);
  ASSERT_EQ(width, 480u);
  if (const char* path = std::getenv("ZORVANE_KEEP_PICTURE")) {
    FILE* file = std::fopen(path, "wb");
    std::fwrite(picture.data(), 1, picture.size(), file);
    std::fclose(file);
  }
  host.shutdown();
  EXPECT_EQ(firstFrames, 1);
}

}  // namespace
}  // namespace zadaradud
