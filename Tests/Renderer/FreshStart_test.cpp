// Whatever happened to a wallpaper, and however it rested meanwhile, it ends in the picture of a fresh start.
#include <gtest/gtest.h>

#include <array>
#include <cstdlib>
#include <fstream>
#include <random>

#include "Tests/Renderer/PlainPlayer.h"
#include "Tests/Renderer/WallpaperFolder.h"

namespace wallpapers {
namespace {

constexpr int kWidth = 96, kHeight = 64;

class Dice {
 public:
  explicit Dice(unsigned seed) : random_(seed) {}
  int pick(int from, int to) { return from + int(random_() % unsigned(to - from + 1)); }
  bool chance(int percent) { return pick(1, 100) <= percent; }
  double share() { return pick(0, 10) / 10.0; }

 private:
  std::mt19937 random_;
};

// Each of its members follows a setting, and what moves by itself can be hidden by one.
class ChangingWallpaper : public WallpaperFolder {
 public:
  explicit ChangingWallpaper(Dice& dice) : WallpaperFolder(kWidth, kHeight), dice_(dice) {
    properties = {{"paint", {{"type", "color"}, {"value", "1 0.5 0"}}},
                  {"shown", {{"type", "bool"}, {"value", true}}},
                  {"moves", {{"type", "bool"}, {"value", false}}},
                  {"words", {{"type", "textinput"}, {"value", "now"}}},
                  {"strength", {{"type", "slider"}, {"min", 0}, {"max", 1}, {"value", 0.5}}}};
    Json& general = scene["general"];
    general["bloom"] = dice.chance(40);
    general["clearcolor"] = {{"value", "0.2 0.2 0.4"}, {"user", "paint"}};
    if (dice.chance(40))
      general.update({{"cameraparallax", true}, {"cameraparallaxamount", 0.5}, {"cameraparallaxmouseinfluence", 0.5}});
    layers_ = dice.pick(2, 6);
    for (int i = 0; i < layers_; ++i) addRandomLayer();
  }

 private:
  Json bound(const char* setting) { return {{"value", properties[setting]["value"]}, {"user", setting}}; }

  void addRandomLayer() {
    Json& layer = addRandomKind(dice_.pick(1, 9));
    layer["origin"] = numbers({double(dice_.pick(20, 76)), double(dice_.pick(16, 48)), 0});
    if (dice_.chance(30)) layer["alpha"] = bound("strength");
    if (dice_.chance(30)) layer["color"] = bound("paint");
    if (!layer.contains("visible") && dice_.chance(30)) layer["visible"] = bound("shown");
    if (dice_.chance(30)) layer["parallaxDepth"] = "1 1";
    if (dice_.chance(25)) layer["colorBlendMode"] = dice_.chance(50) ? 2 : 9;
    if (dice_.chance(20))
      layer["brightness"] = {{"value", 1}, {"script", "export function update(value) { return value; }"}};
    if (layer.contains("particle")) return;
    for (int effects = dice_.pick(0, 2); effects > 0; --effects) {
      const bool tints = dice_.chance(60);
      Json effect{{"file", effectOf(tints ? "tint" : "blur")}};
      if (tints) effect["passes"] = Json::array({{{"constantshadervalues", {{"color", bound("paint")}}}}});
      if (dice_.chance(30)) effect["visible"] = bound("shown");
      layer["effects"].push_back(effect);
    }
  }

  Json& addRandomKind(int kind) {
    const int side = dice_.chance(50) ? 24 : 32;
    if (kind == 1) {
      Json& layer = addLayer("models/util/composelayer.json");
      layer["size"] = numbers({double(side), double(side)});
      return layer;
    }
    if (kind == 2)
      return addPicture("_rt_imageLayerComposite_" + std::to_string(dice_.pick(1, layers_)) + "_a", side, side);
    if (kind == 3) {
      Json& layers = scene["objects"];
      layers.push_back({{"id", layers.size() + 1}, {"pointsize", 8}, {"text", bound("words")}});
      return layers.back();
    }
    if (kind == 4) {
      Json& shimmer = addPicture("util/white", side, side);
      shimmer["effects"] = {{{"file", effectOf("wave")}}};
      shimmer["visible"] = bound("moves");
      return shimmer;
    }
    if (kind == 5) return addPicture("$mediaThumbnail", side, side);  // of the song that another program plays
    if (kind == 6) {
      std::ofstream(path() + "/snow.json") << R"({"material": "flake.json", "maxcount": 50,
        "renderer": [{"name": "sprite"}], "operator": [{"name": "movement"}],
        "emitter": [{"name": "boxrandom", "rate": 20, "distancemax": "40 20 0"}],
        "initializer": [{"name": "sizerandom", "min": 10, "max": 10}, {"name": "lifetimerandom", "min": 1, "max": 1}]})";
      std::ofstream(path() + "/flake.json") << R"({"passes": [{"shader": "genericparticle", "blending": "translucent",
        "cullmode": "nocull", "depthtest": "disabled", "depthwrite": "disabled", "textures": ["util/white"]}]})";
      Json& layers = scene["objects"];
      layers.push_back({{"id", layers.size() + 1}, {"particle", "snow.json"}, {"visible", bound("moves")}});
      return layers.back();
    }
    return addPicture(kind == 7 ? "util/white" : borrow("afterglow/materials/lamp.png"), side, side);
  }

  Dice& dice_;
  int layers_ = 0;
};

// All that a host may have chosen in the end.
struct Choices {
  int width = kWidth, height = kHeight;
  int scaling = 2;
  double factor = 1, panX = 0.5, panY = 0.5, scale = 1, pointerX = 0.5, pointerY = 0.5;
  bool flip = false;
  int cover = 0;
  float brightness = 45, hue = 45;  // 50 would need no pass, and another value then loads the wallpaper anew
  std::size_t wallpaper = 0;
  Json settings;
};

void rollOne(Dice& dice, Choices& choices) {
  switch (dice.pick(1, 15)) {
    case 1:
      choices.width = dice.pick(60, 120);
      choices.height = dice.pick(40, 80);
      break;
    case 2:
      choices.scaling = dice.pick(0, 4);
      break;
    case 3:
      choices.factor = dice.chance(50) ? 1 : 0.7;
      break;
    case 4:
      choices.panX = dice.share();
      choices.panY = dice.share();
      break;
    case 5:
      choices.scale = dice.chance(50) ? 1 : 0.5;
      break;
    case 6:
      choices.flip = dice.chance(50);
      break;
    case 7:
    case 8:
      choices.pointerX = dice.share();
      choices.pointerY = dice.share();
      break;
    case 9:
      choices.cover = dice.pick(1, 255);
      break;
    case 10:
      choices.brightness = float(dice.pick(20, 49));
      choices.hue = float(dice.pick(20, 49));
      break;
    case 11:
      choices.wallpaper = 1 - choices.wallpaper;
      break;
    default:
      choices.settings = {{"paint", numbers({dice.share(), dice.share(), dice.share()})},
                          {"shown", dice.chance(60)},
                          {"moves", dice.chance(50)},
                          {"words", std::to_string(dice.pick(10, 99))},  // digits are equally wide
                          {"strength", dice.share()}};
  }
}

void setColours(tev_scene_zadaradud* scene, const Choices& choices) {
  const tev_user_options options{.color_enabled = true,
                                 .brightness = choices.brightness,
                                 .contrast = 50,
                                 .saturation = 50,
                                 .hue_shift = choices.hue,
                                 .flip_horizontal = choices.flip,
                                 .mouse_parallax = true,
                                 .playback_rate = 100};
  tev_scene_zadaradud_set_user_options(scene, &options);
}

void prepare(const PlainPlayer& player) {
  tev_scene_zadaradud_set_property_bool(player.scene, tev_property_media_integration_enabled(), true);
  setColours(player.scene, {});
}

using Wallpapers = std::array<std::string, 2>;  // their projects

void apply(const PlainPlayer& player, const Wallpapers& wallpapers, const Choices& before, const Choices& now) {
  tev_scene_zadaradud* const scene = player.scene;
  const bool another = now.wallpaper != before.wallpaper;
  if (another)
    tev_scene_zadaradud_apply_config(scene, wallpapers[now.wallpaper].c_str(), ZORVANE_ROOT "/Assets", "", 60, false,
                                     true, false, 1, nullptr);
  if (now.brightness != before.brightness || now.hue != before.hue) setColours(scene, now);
  if (now.width != before.width || now.height != before.height)
    player.resize(std::uint32_t(now.width), std::uint32_t(now.height));
  if (now.scaling != before.scaling)
    tev_scene_zadaradud_set_property_int32(scene, tev_property_scaling_mode(), now.scaling);
  if (now.factor != before.factor)
    tev_scene_zadaradud_set_property_float(scene, tev_property_scaling_factor(), float(now.factor));
  if (now.panX != before.panX || now.panY != before.panY) tev_scene_zadaradud_set_framing(scene, now.panX, now.panY);
  if (now.scale != before.scale) tev_scene_zadaradud_set_render_scale(scene, now.scale);
  if (now.flip != before.flip) tev_scene_zadaradud_set_property_bool(scene, tev_property_horizontal_flip(), now.flip);
  if (now.pointerX != before.pointerX || now.pointerY != before.pointerY)
    tev_scene_zadaradud_mouse_input(scene, now.pointerX, now.pointerY);
  if (now.cover != before.cover) {
    const auto grey = std::uint8_t(now.cover);
    const std::uint8_t pixel[] = {grey, 90, 200, 255};
    tev_scene_zadaradud_apply_system_media_artwork(scene, 1, 1, pixel, sizeof pixel);
  }
  if (another || now.settings != before.settings)
    tev_scene_zadaradud_set_property_string(scene, tev_property_project_property_preview_json(),
                                            now.settings.dump().c_str());
}

// As many frames, or until it rests.
void letPass(const PlainPlayer& player, std::uint64_t frames) {
  const auto drawn = [&] { return player.counter(zadaradud::RendererCounters::framesDrawn); };
  eventually(
      [&, end = drawn() + frames] { return tev_scene_zadaradud_update_mode(player.scene) == 1 || drawn() >= end; });
}

// ZORVANE_SERIES=N plays that many, and --gtest_random_seed=N others.
TEST(FreshStart, HasThePictureInWhichARandomSeriesOfChangesEnds) {
  const char* const wish = std::getenv("ZORVANE_SERIES");
  const unsigned count = wish ? unsigned(std::atoi(wish)) : 12,
                 start = 1 + 1000 * unsigned(GTEST_FLAG_GET(random_seed));
  tev_renderer_counters_set_enabled(true);
  for (unsigned seed = start; seed < start + count; ++seed) {
    Dice dice(seed);
    const ChangingWallpaper first(dice), second(dice);
    const Wallpapers wallpapers{first.project(), second.project()};
    PlainShow show{.project = wallpapers[0], .width = kWidth, .height = kHeight, .rests = true};
    const PlainPlayer player(show);
    Choices choices;
    prepare(player);
    for (int changes = dice.pick(3, 10); changes >= 0; --changes) {
      const Choices before = choices;
      rollOne(dice, choices);
      if (changes == 0) choices.settings["moves"] = false;
      apply(player, wallpapers, before, choices);
      const int wait = dice.pick(0, 3);
      if (wait > 1) letPass(player, wait == 2 ? 1 : 8);
    }

    show.project = wallpapers[choices.wallpaper];
    const PlainPlayer fresh(show);
    prepare(fresh);
    apply(fresh, wallpapers, {.wallpaper = choices.wallpaper}, choices);
    const bool same = eventually([&] { return player.shown().rgba == fresh.shown().rgba; });
    EXPECT_TRUE(same) << "seed " << seed << ": " << keep("series", player.shown(), fresh.shown());
  }
}

}  // namespace
}  // namespace wallpapers
