// What a wallpaper takes while nothing that is seen moves: with one thing in it that might, beside the same without it.
#include <ctime>
#include <fstream>
#include <stdexcept>
#include <thread>

#include "Media/TestClips.h"
#include "Tests/Renderer/PlainPlayer.h"
#include "Tests/Renderer/WallpaperFolder.h"
#include "Tests/SideBySide/SideBySide.h"

namespace wallpapers {
namespace {

constexpr int kWidth = 1920, kHeight = 1080;
constexpr std::chrono::seconds kTime{5};

// A script that changes nothing keeps it ticking.
class Still : public WallpaperFolder {
 public:
  Still() : WallpaperFolder(kWidth, kHeight) {
    addPicture(paint("-size 1920x1080 gradient:orange-navy"), kWidth, kHeight);
    addCard()["visible"] = {{"value", true}, {"script", "export function update(value) { return value; }"}};
  }

  Json& addCard() { return addPicture("util/white", 800, 600); }
  // Shown for the first second only.
  static Json briefly() {
    return {{"value", true}, {"script", "export function update() { return engine.runtime < 1; }"}};
  }
  void write(const std::string& name, const std::string& text) const { std::ofstream(path() + "/" + name) << text; }
};

// In processor time, of all threads.
double secondsOf(const Still& wallpaper) {
  const PlainPlayer player(
      {.project = wallpaper.project(), .width = kWidth, .height = kHeight, .rests = true, .fps = 30});
  const auto pictures = [&] { return player.counter(zadaradud::RendererCounters::framesCommitted); };
  std::this_thread::sleep_for(std::chrono::seconds(2));  // what moved at first is hidden now
  const std::uint64_t shown = pictures();
  const std::clock_t start = std::clock();
  std::this_thread::sleep_for(kTime);
  const double used = double(std::clock() - start) / CLOCKS_PER_SEC;
  if (pictures() != shown) throw std::runtime_error("a picture was shown");
  return used;
}

void compareWith(void (*add)(Still&)) {
  const Still plain;
  Still other;
  add(other);
  side_by_side::compare([&] { return secondsOf(other); }, [&] { return secondsOf(plain); }, 3);
}

SIDE_BY_SIDE("rest-bloom") {
  compareWith([](Still& wallpaper) { wallpaper.scene["general"]["bloom"] = true; });
}

SIDE_BY_SIDE("rest-blend-mode") {
  compareWith([](Still& wallpaper) { wallpaper.addCard()["colorBlendMode"] = 9; });
}

SIDE_BY_SIDE("rest-behind") {
  compareWith([](Still& wallpaper) {
    Json& card = wallpaper.addLayer("models/util/composelayer.json");
    card["size"] = "800 600";
    card["effects"] = {{{"file", wallpaper.effectOf("blur")}}};
  });
}

SIDE_BY_SIDE("rest-sound") {
  compareWith([](Still& wallpaper) {
    zadaradud::testing::Ffmpeg("-f lavfi -i sine=d=10 " + wallpaper.path() + "/materials/hum.ogg");
    wallpaper.scene["objects"].push_back({{"id", 9}, {"sound", {"materials/hum.ogg"}}, {"playbackmode", "loop"}});
  });
}

SIDE_BY_SIDE("rest-text") {
  compareWith([](Still& wallpaper) {
    wallpaper.scene["objects"].push_back(
        {{"id", 9},
         {"origin", "960 540 0"},
         {"pointsize", 60},
         {"text", {{"value", "12:00"}, {"script", "export function update() { return '12:34'; }"}}}});
  });
}

SIDE_BY_SIDE("rest-pointer") {
  compareWith([](Still& wallpaper) {
    wallpaper.scene["general"].update({{"cameraparallax", true}, {"cameraparallaxamount", 0.5}});
    wallpaper.addCard()["parallaxDepth"] = "1 1";
  });
}

SIDE_BY_SIDE("rest-hidden-snow") {
  compareWith([](Still& wallpaper) {
    wallpaper.write("materials/snow.json", R"({"material": "materials/flake.json", "maxcount": 500,
      "renderer": [{"name": "sprite"}], "operator": [{"name": "movement"}],
      "emitter": [{"name": "boxrandom", "rate": 100, "distancemax": "900 500 0"}],
      "initializer": [{"name": "sizerandom", "min": 10, "max": 10}, {"name": "lifetimerandom", "min": 5, "max": 5}]})");
    wallpaper.write("materials/flake.json", R"({"passes": [{"shader": "genericparticle", "blending": "translucent",
      "cullmode": "nocull", "depthtest": "disabled", "depthwrite": "disabled", "textures": ["util/white"]}]})");
    wallpaper.scene["objects"].push_back(
        {{"id", 9}, {"particle", "materials/snow.json"}, {"origin", "960 540 0"}, {"visible", Still::briefly()}});
  });
}

SIDE_BY_SIDE("rest-hidden-shimmer") {
  compareWith([](Still& wallpaper) {
    Json& card = wallpaper.addCard();
    card["effects"] = {{{"file", wallpaper.effectOf("wave")}}};
    card["visible"] = Still::briefly();
  });
}

SIDE_BY_SIDE("rest-unread-time") {
  compareWith([](Still& wallpaper) {
    wallpaper.write("shaders/tint.frag", R"(uniform sampler2D g_Texture0; // {"hidden":true}
      uniform float g_Time;
      varying vec2 v_TexCoord;
      void main() { gl_FragColor = texSample2D(g_Texture0, v_TexCoord); })");
    wallpaper.addCard()["effects"] = {{{"file", wallpaper.effectOf("tint")}}};
  });
}

SIDE_BY_SIDE("rest-shimmer-outside") {
  compareWith([](Still& wallpaper) {
    Json& card = wallpaper.addCard();
    card["effects"] = {{{"file", wallpaper.effectOf("wave")}}};
    card["origin"] = "-1000 540 0";
  });
}

}  // namespace
}  // namespace wallpapers
