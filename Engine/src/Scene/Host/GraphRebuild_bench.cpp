#include <algorithm>
#include <array>
#include <chrono>
#include <cstdlib>
#include <stdexcept>
#include <thread>

#include "Audio/SoundManager.h"
#include "Fs/FileStamp.h"
#include "Platform/Gpu/Layer.h"
#include "Scene/Host/SceneLoading.h"
#include "Scene/MetalRender/MetalRender.h"
#include "Scene/RenderCommon/SceneToRenderGraph.h"
#include "Scene/Scene.h"
#include "SideBySide/SideBySide.h"
#include "Utils/Testing.h"

namespace zadaradud {
namespace {

// A wallpaper of ten layers, each with a picture of its own that fills a 4K screen.
class TenPictures {
 public:
  TenPictures() {
    folder_.Write("project.json", R"({"type":"scene","file":"scene.json","general":{"properties":{}}})");
    std::string layers;
    for (int i = 0; i < 10; ++i) {
      const std::string name = std::to_string(i), model = "models/" + name + ".json";
      folder_.Write(model, R"({"material":"materials/)" + name + R"(.json"})");
      folder_.Write("materials/" + name + ".json", R"({"passes":[{"shader":"genericimage2","textures":[")" + name +
                                                       R"("],"blending":"translucent"}]})");
      layers += std::string(i ? "," : "") + R"({"id":)" + std::to_string(i + 1) + R"(,"name":")" + name +
                R"(","image":")" + model + R"(","size":"3840 2160","origin":"1920 1080 0"})";
      pictures += " " + path() + "/materials/" + name + ".png";
    }
    folder_.Write("scene.json", R"({"camera":{"center":"0 0 -1","eye":"0 0 0","up":"0 1 0"},"general":{
      "orthogonalprojection":{"width":3840,"height":2160}},"objects":[)" +
                                    layers + "]}");
    const std::string last = path() + "/materials/9.png";
    if (std::system(("convert -size 3840x2160 gradient:red-blue " + last + " && for i in 0 1 2 3 4 5 6 7 8; do cp " +
                     last + " " + path() + "/materials/$i.png; done")
                        .c_str()) != 0)
      throw std::runtime_error("no pictures");
    while (fs::FileStamp(path() + "/materials/8.png").empty())
      std::this_thread::sleep_for(std::chrono::milliseconds(100));
  }
  std::string path() const { return folder_.path().string(); }

  std::string pictures;  // their files, for a shell

 private:
  testing::TemporaryFolder folder_;
};

// What a wallpaper stands still for when a layer is shown or hidden, beside reading its pictures.
SIDE_BY_SIDE("graph-rebuild") {
  const TenPictures wallpaper;
  const testing::LogCapture quiet;
  audio::SoundManager sounds;
  std::string error;
  const auto scene = LoadScene({.source = wallpaper.path() + "/project.json",
                                .assetsPath = ZORVANE_TESTS "/../Assets",
                                .cachePath = wallpaper.path() + "/cache",
                                .savedChoices = {},
                                .quality = {},
                                .storage = {},
                                .userOptions = {}},
                               sounds, error);
  if (!scene) throw std::runtime_error(error);

  const auto layer = gpu::makeLayer(nullptr, 3840, 2160, 1);
  metal::MetalRender renderer;
  // The middle of several, since one alone mostly shows what the other program left in the caches. In each pause the
  // driver clears what came new.
  const auto rebuild = [&] {
    std::array<double, 21> seconds{};
    for (double& each : seconds) {
      std::this_thread::sleep_for(std::chrono::milliseconds(60));
      const auto start = std::chrono::steady_clock::now();
      renderer.clearLastRenderGraphForRebuild();
      const auto graph = sceneToRenderGraph(*scene);
      if (!graph || !renderer.compileRenderGraph(*scene, *graph)) throw std::runtime_error(renderer.lastError());
      each = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    }
    std::ranges::nth_element(seconds, seconds.begin() + 10);
    return seconds[10];
  };
  if (!renderer.init({.layer = layer.get(), .width = 3840, .height = 2160}))
    throw std::runtime_error(renderer.lastError());
  const std::string reading = "convert" + wallpaper.pictures + " null:";
  side_by_side::compare(
      rebuild, [&] { side_by_side::keep(std::system(reading.c_str())); }, 5);
  renderer.destroy();
}

}  // namespace
}  // namespace zadaradud
