// A wallpaper in which nothing changes, as its host sees it: frames, counters and posters.
#include <gmock/gmock.h>

#include <fstream>
#include <thread>
#include <utility>

#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/RenderGraph/DemandReasons.h"
#include "Scene/Scene.h"
#include "Tests/Renderer/PlainPlayer.h"
#include "Tests/Renderer/SteppedPlayer.h"
#include "Tests/Renderer/WallpaperFolder.h"

namespace wallpapers {
namespace {

using Word = zadaradud::RendererCounters;

// A square with an effect, so that there are bars beside it.
class StillWallpaper : public WallpaperFolder {
 public:
  StillWallpaper() : WallpaperFolder(36, 36) {
    properties["schemecolor"] = {{"type", "color"}, {"value", "0 0 1"}};
    addPicture(borrow("still-water/materials/shore.png"), 36, 36)["effects"] = {{{"file", effectOf("tint")}}};
  }
};

std::uint64_t pinnedBytes() {
  std::uint64_t bytes = 0;
  tev_scene_optimization_stats(nullptr, nullptr, nullptr, &bytes);
  return bytes;
}

TEST(AtRest, FramesAreNotShownUntilSomethingChanges) {
  const StillWallpaper wallpaper;
  PlainPlayer player({.project = wallpaper.project()});
  ASSERT_TRUE(player.letFramesPass(100));
  const std::uint64_t first = player.counter(Word::framesCommitted);
  EXPECT_LE(first, 3u);
  EXPECT_GE(player.counter(Word::framesUnchanged), 100 - first);
  EXPECT_EQ(pinnedBytes(), 2u * 36 * 36 * 4) << "the layer's picture and the scene's";
  std::uint64_t skipped = 0;
  tev_scene_optimization_stats(nullptr, &skipped, nullptr, nullptr);
  EXPECT_GE(skipped, 2 * 95u);

  tev_scene_zadaradud* const scene = player.scene;
  const std::pair<const char*, std::function<int()>> changes[] = {
      {"border",
       [&] {
         return tev_scene_zadaradud_set_property_string(scene, tev_property_project_property_preview_json(),
                                                        R"({"schemecolor": "1 0 0"})");
       }},
      {"factor", [&] { return tev_scene_zadaradud_set_property_float(scene, tev_property_scaling_factor(), 0.5f); }},
      {"framing", [&] { return tev_scene_zadaradud_set_framing(scene, 0.2, 0.5); }},
      {"flip", [&] { return tev_scene_zadaradud_set_property_bool(scene, tev_property_horizontal_flip(), true); }},
      {"mode", [&] { return tev_scene_zadaradud_set_property_int32(scene, tev_property_scaling_mode(), 4); }}};
  std::uint64_t shown = first;
  for (const auto& [name, change] : changes) {
    const Picture before = player.shown();
    ASSERT_EQ(change(), 0) << name;
    ASSERT_TRUE(eventually([&] { return player.shown().rgba != before.rgba; })) << name;
    ASSERT_TRUE(player.letFramesPass(5));
    EXPECT_EQ(player.counter(Word::framesCommitted), ++shown) << name;
  }

  tev_set_scene_optimization_enabled(false);
  EXPECT_TRUE(eventually([&] { return player.counter(Word::framesCommitted) > shown + 5; })) << "every frame is shown";
  EXPECT_EQ(tev_scene_zadaradud_scene_optimization_applied(scene), 1);
  EXPECT_EQ(pinnedBytes(), 0u);
  tev_set_scene_optimization_enabled(true);
  EXPECT_TRUE(eventually([] { return pinnedBytes() != 0; }));
  player.stop();
  EXPECT_EQ(pinnedBytes(), 0u);
}

// A busy machine may have all drawables in use when the one frame that a change asks for is drawn.
TEST(AtRest, AChangeThatFindsNoDrawableIsShownByAnotherFrame) {
  const StillWallpaper wallpaper;
  const PlainPlayer player({.project = wallpaper.project(), .rests = true});
  ASSERT_TRUE(eventually([&] { return tev_scene_zadaradud_update_mode(player.scene) == 1; }));
  const Picture before = player.shown();
  gpu::failNext(gpu::Fail::Drawable);
  tev_scene_zadaradud_set_property_string(player.scene, tev_property_project_property_preview_json(),
                                          R"({"schemecolor": "1 0 0"})");
  EXPECT_TRUE(eventually([&] { return player.shown().rgba != before.rgba; }));
  EXPECT_TRUE(eventually([&] { return tev_scene_zadaradud_update_mode(player.scene) == 1; }));
}

// A layer that stands before the one whose picture it shows gets that picture a frame late.
TEST(AtRest, ALayerThatShowsALaterOneFollowsItsLastChange) {
  WallpaperFolder wallpaper(32, 16);
  wallpaper.properties["paint"] = {{"type", "color"}, {"value", "0 1 0"}};
  wallpaper.addPicture("_rt_imageLayerComposite_2_a", 16, 16)["origin"] = "8 8 0";
  Json& shown = wallpaper.addPicture("util/white", 16, 16);
  shown["origin"] = "24 8 0";
  shown["color"] = {{"value", "0 1 0"}, {"user", "paint"}};
  const PlainPlayer player({.project = wallpaper.project(), .width = 32, .height = 16, .rests = true});
  const auto restsWith = [&](int red, int green) {
    return eventually([&] { return tev_scene_zadaradud_update_mode(player.scene) == 1; }) && eventually([&] {
             const Picture picture = player.shown();
             return picture.at(24, 8)[0] == red && picture.at(24, 8)[1] == green;
           });
  };
  const auto copied = [&] {
    const Picture picture = player.shown();
    return std::vector<int>(picture.at(8, 8), picture.at(8, 8) + 3);
  };
  ASSERT_TRUE(restsWith(0, 255));
  EXPECT_TRUE(eventually([&] { return copied() == std::vector{0, 255, 0}; }));
  tev_scene_zadaradud_set_property_string(player.scene, tev_property_project_property_preview_json(),
                                          R"({"paint": "1 0 0"})");
  ASSERT_TRUE(restsWith(255, 0));
  EXPECT_TRUE(eventually([&] { return copied() == std::vector{255, 0, 0}; }));
  EXPECT_TRUE(eventually([&] { return tev_scene_zadaradud_update_mode(player.scene) == 1; }));
}

// Texts are drawn anew in every frame, so the renderer cannot tell from its kept pictures that one has changed.
TEST(AtRest, ALayerThatShowsALaterTextFollowsItsLastChange) {
  WallpaperFolder wallpaper(64, 32);
  wallpaper.properties = {{"words", {{"type", "textinput"}, {"value", " "}}},
                          {"paint", {{"type", "color"}, {"value", "0 1 0"}}},
                          {"strength", {{"type", "slider"}, {"min", 0}, {"max", 1}, {"value", 1}}}};
  wallpaper.scene["general"]["clearcolor"] = "0 0 0";
  wallpaper.addPicture("_rt_imageLayerComposite_2_a", 32, 32)["origin"] = "16 16 0";
  wallpaper.scene["objects"].push_back({{"id", 2},
                                        {"name", "Words"},
                                        {"origin", "48 16 0"},
                                        {"font", "systemfont_arial"},
                                        {"pointsize", 6},
                                        {"text", {{"value", " "}, {"user", "words"}}},
                                        {"color", {{"value", "0 1 0"}, {"user", "paint"}}},
                                        {"alpha", {{"value", 1}, {"user", "strength"}}}});
  const PlainPlayer player({.project = wallpaper.project(), .width = 64, .height = 32, .rests = true});
  const auto rests = [&] { return tev_scene_zadaradud_update_mode(player.scene) == 1; };
  const auto brightestCopied = [&] {
    const Picture picture = player.shown();
    std::vector<int> most(3);
    for (int y = 0; y < 32; ++y)
      for (int x = 0; x < 32; ++x)
        for (int c = 0; c < 3; ++c) most[c] = std::max<int>(most[c], picture.at(x, y)[c]);
    return most;
  };
  ASSERT_TRUE(eventually(rests));
  const std::pair<const char*, std::vector<int>> changes[] = {
      {R"({"words": "H"})", {0, 255, 0}},
      {R"({"words": "H", "paint": "1 0 0"})", {255, 0, 0}},
      {R"({"words": "H", "paint": "1 0 0", "strength": 0})", {0, 0, 0}},
  };
  std::uint64_t shown = 0;
  for (const auto& [choice, copied] : changes) {
    shown = player.counter(Word::framesCommitted);
    tev_scene_zadaradud_set_property_string(player.scene, tev_property_project_property_preview_json(), choice);
    EXPECT_TRUE(eventually([&] { return brightestCopied() == copied; })) << choice;
    EXPECT_TRUE(eventually(rests)) << choice;
  }
  EXPECT_LE(player.counter(Word::framesCommitted) - shown, 3u) << "the change, the new letters, and what follows them";
}

TEST(AtRest, ALayerThatMovesKeepsItsEffects) {
  for (const std::size_t effects : {2, 3, 6}) {
    WallpaperFolder wallpaper(48, 32);
    Json& layer = wallpaper.addPicture(wallpaper.borrow("afterglow/materials/lamp.png"), 16, 16);
    for (std::size_t i = 0; i < effects; ++i)
      layer["effects"].push_back({{"file", wallpaper.effectOf(i == 0 ? "blur" : "tint")}});
    layer["origin"] = keyframes({10, 16, 0}, {40, 16, 0}, 0, 30);
    SteppedPlayer player({wallpaper.project(), 48, 32});
    player.frame();
    for (int frame = 0; frame < 4; ++frame) {
      const SteppedPlayer::Pixels before = player.shown();
      EXPECT_TRUE(player.frame() != before);
      EXPECT_EQ(player.renderer().LastFrameWork().draws, 1u) << effects << " effects";
      EXPECT_EQ(player.renderer().LastFrameWork().keptPasses, effects);
    }
  }
}

// Each of these may move something, and moves nothing that is seen after the first frames.
TEST(AtRest, WhatMightMoveIsNotDrawnBeforeItDoes) {
  const Json idle{{"value", true}, {"script", "export function update(value) { return value; }"}};
  const Json briefly{{"value", true}, {"script", "let frame = 0; export function update() { return ++frame < 5; }"}};
  const std::pair<const char*, std::function<void(WallpaperFolder&)>> cases[] = {
      {"bloom", [](WallpaperFolder& wallpaper) { wallpaper.scene["general"]["bloom"] = true; }},
      {"a blend mode", [](WallpaperFolder& wallpaper) { wallpaper.scene["objects"][0]["colorBlendMode"] = 9; }},
      {"a card that shows what lies behind it",
       [](WallpaperFolder& wallpaper) {
         Json& card = wallpaper.addLayer("models/util/composelayer.json");
         card["size"] = "16 16";
         card["effects"] = {{{"file", wallpaper.effectOf("blur")}}};
       }},
      {"parallax",
       [](WallpaperFolder& wallpaper) {
         wallpaper.scene["general"].update({{"cameraparallax", true}, {"cameraparallaxamount", 0.5}});
         wallpaper.scene["objects"][0]["parallaxDepth"] = "1 1";
       }},
      {"a text",
       [](WallpaperFolder& wallpaper) {
         const Json same{{"value", "1"}, {"script", "export function update() { return '2'; }"}};
         wallpaper.scene["objects"].push_back({{"id", 2}, {"text", same}, {"pointsize", 4}, {"origin", "24 16 0"}});
       }},
      {"a time that nobody reads",
       [](WallpaperFolder& wallpaper) {
         std::ofstream(wallpaper.path() + "/shaders/tint.frag") << R"(uniform sampler2D g_Texture0; // {"hidden":true}
           uniform float g_Time;
           varying vec2 v_TexCoord;
           void main() { gl_FragColor = texSample2D(g_Texture0, v_TexCoord); })";
         wallpaper.scene["objects"][0]["effects"] = {{{"file", wallpaper.effectOf("tint")}}};
       }},
      {"a hidden shimmer",
       [&](WallpaperFolder& wallpaper) {
         Json& layer = wallpaper.addPicture("util/white", 16, 16);
         layer["effects"] = {{{"file", wallpaper.effectOf("wave")}}};
         layer["visible"] = briefly;
       }},
      {"a shimmer beside the picture", [](WallpaperFolder& wallpaper) {
         Json& layer = wallpaper.addPicture("util/white", 16, 16);
         layer["effects"] = {{{"file", wallpaper.effectOf("wave")}}};
         layer["origin"] = "60 16 0";
       }}};
  for (const auto& [name, add] : cases) {
    WallpaperFolder wallpaper(48, 32);
    wallpaper.addPicture("util/white", 16, 16)["visible"] = idle;
    add(wallpaper);
    SteppedPlayer player({wallpaper.project(), 48, 32});
    for (int frame = 0; frame < 10; ++frame) player.frame();
    for (int frame = 0; frame < 5; ++frame) {
      player.frame();
      EXPECT_FALSE(player.presented()) << name;
      EXPECT_EQ(player.renderer().LastFrameWork().renderPasses, 0u) << name;
    }
    EXPECT_EQ(zadaradud::SceneDemandReasonsFromShaderInputs(player.renderer().ShaderUpdateDemandReasons()), 0u) << name;
  }
}

// Without scripts it needs no frames at all.
TEST(AtRest, AWallpaperRestsOnceASettingHasHiddenAllThatMoves) {
  WallpaperFolder wallpaper(48, 32);
  wallpaper.properties["moves"] = {{"type", "bool"}, {"value", true}};
  const Json moves{{"value", true}, {"user", "moves"}};
  wallpaper.addPicture("util/white", 16, 16);
  Json& shimmer = wallpaper.addPicture("util/white", 16, 16);
  shimmer["effects"] = {{{"file", wallpaper.effectOf("wave")}}};
  shimmer["visible"] = moves;
  std::ofstream(wallpaper.path() + "/snow.json") << R"({"material": "flake.json", "maxcount": 50,
    "renderer": [{"name": "sprite"}], "emitter": [{"name": "boxrandom", "rate": 20, "distancemax": "20 10 0"}],
    "initializer": [{"name": "sizerandom", "min": 4, "max": 4}, {"name": "lifetimerandom", "min": 1, "max": 1}]})";
  std::ofstream(wallpaper.path() + "/flake.json") << R"({"passes": [{"shader": "genericparticle",
    "blending": "translucent", "cullmode": "nocull", "depthtest": "disabled", "depthwrite": "disabled",
    "textures": ["util/white"]}]})";
  wallpaper.scene["objects"].push_back(
      {{"id", 3}, {"particle", "snow.json"}, {"origin", "24 16 0"}, {"visible", moves}});
  const PlainPlayer player({.project = wallpaper.project(), .width = 48, .height = 32, .rests = true});
  const auto rests = [&] { return tev_scene_zadaradud_update_mode(player.scene) == 1; };
  const auto choose = [&](const char* choice) {
    tev_scene_zadaradud_set_property_string(player.scene, tev_property_project_property_preview_json(), choice);
  };
  ASSERT_TRUE(player.letFramesPass(20));
  EXPECT_FALSE(rests());
  choose(R"({"moves": false})");
  EXPECT_TRUE(eventually(rests));
  choose(R"({"moves": true})");
  EXPECT_TRUE(player.letFramesPass(20)) << "and it goes on";
}

TEST(AtRest, WhatComesIntoThePictureIsDrawnAgain) {
  WallpaperFolder wallpaper(48, 32);
  Json& layer = wallpaper.addPicture("util/white", 16, 16);
  layer["effects"] = {{{"file", wallpaper.effectOf("wave")}}};
  layer["origin"] = keyframes({60, 16, 0}, {40, 16, 0}, 12, 14);
  SteppedPlayer player({wallpaper.project(), 48, 32});
  for (int frame = 0; frame < 10; ++frame) player.frame();
  EXPECT_FALSE(player.presented());
  for (int frame = 10; frame < 20; ++frame) player.frame();
  EXPECT_TRUE(player.presented());
}

// Their last passes run together at the end, so each layer needs its last picture until then.
TEST(SharedTargets, LayersWithEffectsTakeTurnsInOneTextureForTheStepsBetween) {
  WallpaperFolder wallpaper(16, 16);
  const Json wave{{"file", wallpaper.effectOf("wave")}};
  for (int i = 0; i < 6; ++i) wallpaper.addPicture("util/white", 16, 16)["effects"] = {wave, wave, wave};
  EXPECT_EQ(SteppedPlayer({wallpaper.project(), 16, 16}).renderer().TargetTextureCount(), 1u + 6 + 1);
  EXPECT_EQ(SteppedPlayer({wallpaper.project(), 16, 16, {.targetSharing = false}}).renderer().TargetTextureCount(),
            13u);
}

// Without a clear, each frame lays the same half-transparent picture over the last one.
TEST(AtRest, APictureThatBuildsUpGoesOnDoingSo) {
  enum class First { None, LeftOut, HiddenLater };  // a layer before it decides how its draw begins
  for (const First first : {First::None, First::LeftOut, First::HiddenLater}) {
    WallpaperFolder wallpaper(16, 16);
    wallpaper.scene["general"]["clearenabled"] = false;
    if (first != First::None)
      wallpaper.addLayer(wallpaper.model(wallpaper.material("tint", "normal", {"util/black"}), 16, 16))["visible"] =
          first == First::HiddenLater;
    wallpaper.addPicture("util/white", 16, 16)["alpha"] = 0.1;
    SteppedPlayer player({wallpaper.project(), 16, 16});
    int brightness = int(player.frame()[0]);
    if (first == First::HiddenLater) player.scene().runtime->layers->SetNodeVisible("Layer 1", false);
    for (int frame = 0; frame < 4; ++frame) {
      const int before = std::exchange(brightness, int(player.frame()[0]));
      EXPECT_GT(brightness, before + 10) << int(first) << ", frame " << frame;
    }
  }
}

TEST(PresentCounters, AddUpAgainstTheDisplay) {
  WallpaperFolder wallpaper(16, 16);
  wallpaper.addPicture(wallpaper.borrow("afterglow/materials/lamp.png"), 16,
                       16)["effects"] = {{{"file", wallpaper.effectOf("wave")}}};
  const PlainPlayer player({.project = wallpaper.project(), .display = {.id = 1, .refreshHz = 60}});
  ASSERT_TRUE(eventually([&] { return player.counter(Word::presentsTimed) >= 30; }));
  tev_scene_zadaradud_set_paused(player.scene, true);
  EXPECT_TRUE(eventually([&] {
    const std::uint64_t timed = player.counter(Word::presentsTimed);
    const std::uint64_t intervals = player.counter(Word::presentsOnCadence) + player.counter(Word::presentsOneLate) +
                                    player.counter(Word::presentsTwoLate);
    return (player.counter(Word::pauseReasons) & 1) && intervals + 1 == timed &&
           timed + player.counter(Word::presentsUntimed) == player.counter(Word::framesCommitted);
  }));
  EXPECT_EQ(player.counter(Word::refreshPeriodMicros), 16667u);
}

TEST(Posters, ShowTheScreenAlsoOfAWallpaperAtRest) {
  const StillWallpaper wallpaper;
  tev_set_metalfx_upscaling_enabled(true);
  PlainPlayer player({.project = wallpaper.project(), .scaling = 4, .rests = true});
  const auto rests = [&] { return tev_scene_zadaradud_update_mode(player.scene) == 1; };
  ASSERT_TRUE(eventually([&] { return !player.posters.empty() && rests(); }));
  EXPECT_EQ(player.posters[0].context, "");
  EXPECT_EQ(player.posters[0].picture.rgba, player.shown().rgba);

  const Picture sharp = player.shown();
  tev_scene_zadaradud_set_render_scale(player.scene, 0.5);
  ASSERT_TRUE(eventually([&] { return player.shown().rgba != sharp.rgba && rests(); }));
  const std::uint64_t shown = player.counter(Word::framesCommitted);

  // Each of the later ones is likely to meet the capture of the one before.
  for (int round = 0; round < 5; ++round) {
    const std::string last = "lock screen " + std::to_string(round);
    player.askForPoster("desk");
    std::this_thread::sleep_for(std::chrono::microseconds(500 * round));
    player.askForPoster(last);
    ASSERT_TRUE(eventually([&] { return player.posters.back().context == last; }));
    EXPECT_EQ(player.posters.back().picture.rgba, player.shown().rgba);
  }
  EXPECT_LE(player.counter(Word::framesCommitted), shown + 1) << "the one that was being counted";
  EXPECT_TRUE(eventually(rests)) << "with backdrop, upscaler and posters";
  tev_set_metalfx_upscaling_enabled(false);
}

}  // namespace
}  // namespace wallpapers
