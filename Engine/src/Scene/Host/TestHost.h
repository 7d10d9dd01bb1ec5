// A small wallpaper in a folder of its own, and a host that plays it on a simulated screen.
#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "Platform/Dispatch/MainQueue.h"
#include "Scene/Host/HostCallbacks.h"
#include "Scene/Host/SceneZadaradud.h"
#include "Utils/Testing.h"

namespace zadaradud::testing {

inline const std::filesystem::path kRoot = std::filesystem::path(ZORVANE_TESTS).parent_path();

class PlainWallpaper {
 public:
  explicit PlainWallpaper(const std::string& colour = "1 0 0") {
    write("project.json", R"({"type":"scene","file":"scene.json","general":{"properties":{}}})");
    writeObjects(R"({"id":1,"name":"area","size":"64 36","image":"models/util/solidlayer.json","origin":"32 18 0",
      "color":")" +
                 colour + R"("})");
  }

  void writeObjects(const std::string& objects) const {
    write("scene.json", R"({"camera":{"center":"0 0 -1","eye":"0 0 0","up":"0 1 0"},"general":{"bloom":false,
      "orthogonalprojection":{"width":64,"height":36}},"objects":[)" +
                            objects + "]}");
  }
  // The model "models/picture.json" shows the texture everywhere.
  void writePicture(const std::string& texture) const {
    write("models/picture.json", R"({"material":"materials/picture.json","width":64,"height":36})");
    write("materials/picture.json", R"({"passes":[{"shader":"genericimage2","blending":"translucent",
      "cullmode":"nocull","depthtest":"disabled","depthwrite":"disabled","textures":[")" +
                                        texture + R"("]}]})");
  }
  void write(const std::string& name, const std::string& text) const { folder_.Write(name, text); }
  std::filesystem::path path() const { return folder_.path(); }
  std::string project() const { return (folder_.path() / "project.json").string(); }

 private:
  TemporaryFolder folder_;
};

class TestHost {
 public:
  explicit TestHost(std::uint32_t display = 77)
      : screen(gpu::makeScreen({.id = display})), layer(gpu::makeLayer(screen, 64, 36, 1)), display_(display) {
    host.setPropertyObject("first_frame_callback",
                           std::make_shared<HostCallbacks::FirstFrame>([this] { ++firstFrames; }));
  }

  RenderInitInfo surface() const { return make_surface_info(layer, 64, 36, 0, 0, 1, false, display_); }

  SceneZadaradudConfig playing(const std::string& source) const {
    SceneZadaradudConfig config;
    config.source = source;
    config.assetsPath = (kRoot / "Assets").string();
    config.fps = 60;
    return config;
  }

  void play(const std::string& source) {
    ASSERT_TRUE(host.init());
    host.setPropertyObject("render_failure_callback",
                           std::make_shared<HostCallbacks::RenderFailure>([this] { ++failures; }));
    ASSERT_TRUE(host.initSurface(surface()));
    ASSERT_TRUE(host.applyConfig(playing(source)));
  }

  static bool waitFor(const std::function<bool()>& holds) { return dispatch::mainQueue().pumpUntil(holds, Patience()); }

  // Red, green and blue in the middle of what the screen shows; nothing yet: 0.
  std::uint32_t colour() const {
    std::uint32_t width = 0, height = 0;
    const std::vector<std::byte> picture = screen->picture(*layer, width, height);
    if (picture.empty()) return 0;
    const std::size_t middle = (std::size_t(height / 2) * width + width / 2) * 4;
    const auto channel = [&](std::size_t i) { return std::to_integer<std::uint32_t>(picture[middle + i]); };
    return channel(2) << 16 | channel(1) << 8 | channel(0);
  }

  gpu::Ref<gpu::Screen> screen;
  gpu::Ref<gpu::Layer> layer;
  std::atomic<int> firstFrames = 0, failures = 0;
  SceneZadaradud host;

 private:
  const std::uint32_t display_;
};

}  // namespace zadaradud::testing
