#include "Scene/MetalRender/MetalRender.h"

#include <chrono>
#include <cstdlib>
#include <stdexcept>

#include "Platform/Gpu/Layer.h"
#include "Scene/MetalRender/TestScene.h"
#include "Scene/RenderGraph/SceneOptimization.h"
#include "Tests/SideBySide/SideBySide.h"
#include "Utils/Testing.h"

namespace zadaradud::metal {
namespace {

using testing::TestPicture;
using testing::TestScene;

constexpr std::uint16_t kWidth = 1920, kHeight = 1080;

double SecondsOf(const std::function<void()>& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Draws a scene as fast as it goes: its pictures are finished, but nobody looks at them.
class Player {
 public:
  explicit Player(TestScene& scene) : scene_(scene.scene) {
    const bool ready = renderer_.init({.layer = layer_.get(), .width = kWidth, .height = kHeight}) &&
                       renderer_.compileRenderGraph(scene.scene, scene.graph);
    if (!ready) throw std::runtime_error(renderer_.lastError());
  }
  ~Player() { renderer_.destroy(); }

  double secondsPerFrame(int frames) {
    return SecondsOf([&] {
             for (int i = 0; i < frames; ++i) renderer_.drawFrame(scene_, nullptr);
           }) /
           frames;
  }

 private:
  const gpu::Ref<gpu::Layer> layer_ = gpu::makeLayer(nullptr, kWidth, kHeight, 1);
  MetalRender renderer_;
  Scene& scene_;
};

// A frame with nothing to draw, beside an empty piece of work for the same driver.
SIDE_BY_SIDE("frame-floor") {
  TestScene scene(kWidth, kHeight);
  Player player(scene);
  const auto queue = gpu::systemDevice()->makeQueue();
  side_by_side::compare([&] { return player.secondsPerFrame(20); },
                        [&] {
                          return SecondsOf([&] {
                                   for (int i = 0; i < 20; ++i) {
                                     const auto nothing = queue->commandBuffer();
                                     nothing->commit();
                                     nothing->wait();
                                   }
                                 }) /
                                 20;
                        });
}

// Ten pictures that cover the whole screen, each half transparent in its own way, beside ffmpeg's "overlay".
SIDE_BY_SIDE("compose") {
  const testing::TemporaryFolder folder;
  TestScene scene(kWidth, kHeight);
  std::string inputs, filters, last = "[p0]";
  for (int i = 0; i < 10; ++i) {
    TestPicture picture{kWidth, kHeight, {}};
    for (int y = 0; y < kHeight; ++y) {
      for (int x = 0; x < kWidth; ++x) {
        for (const int value : {x * (i + 1) / 8, y * (i + 2) / 8, x + y, i == 0 ? 255 : (x ^ y) + i * 20})
          picture.rgba.push_back(std::uint8_t(value));
      }
    }
    const std::string name = "picture" + std::to_string(i), number = std::to_string(i);
    inputs += " -f rawvideo -pix_fmt rgba -s 1920x1080 -i " +
              folder.Write(name, {reinterpret_cast<const char*>(picture.rgba.data()), picture.rgba.size()});
    filters += "[" + number + "]loop=-1:1[p" + number + "];";
    if (i > 0) {
      const std::string result = i == 9 ? "[out]" : "[s" + number + "]";
      filters += last + "[p" + number + "]overlay=format=rgb" + result + (i == 9 ? "" : ";");
      last = result;
    }
    scene.addImage(name, picture);
    scene.addLayer(name, 0, 0, kWidth, kHeight);
  }
  scene.drawAll();
  render::SetSceneOptimizationEnabled(false);  // or only the first frame would be drawn
  Player player(scene);

  // The frames after the first, so that neither its start nor reading the pictures counts.
  const auto ffmpeg = [&](int frames) {
    const std::string command = "ffmpeg -loglevel error" + inputs + " -filter_complex '" + filters +
                                "' -map '[out]' -frames:v " + std::to_string(frames) + " -f null -";
    return SecondsOf([&] {
      if (std::system(command.c_str()) != 0) throw std::runtime_error("ffmpeg failed");
    });
  };
  side_by_side::compare([&] { return player.secondsPerFrame(20); }, [&] { return (ffmpeg(21) - ffmpeg(1)) / 20; }, 5);
  render::SetSceneOptimizationEnabled(true);
}

}  // namespace
}  // namespace zadaradud::metal
