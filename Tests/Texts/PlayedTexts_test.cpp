// Texts on the screen, through the plain functions.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "Platform/Gpu/TestValidation.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Runtime/Texts/TextCards.h"
#include "Runtime/Texts/TextLayerRenderFrame.h"
#include "Scene/Image.h"
#include "Scene/Parse/TestWallpaper.h"
#include "Tests/Texts/TestPlainPlayer.h"
#include "Tests/Texts/TestTextWallpaper.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using testing::PictureOf;
using testing::PlainPlayer;
using testing::TextWallpaper;
using wallpapers::keep;
using wallpapers::largestDifference;
using wallpapers::Picture;

const json kWords = {{"words", {{"type", "textinput"}, {"value", ""}}}};
const json kFollowsWords = {{"user", "words"}, {"value", ""}};
constexpr int kClear[] = {51, 51, 102};

json With(json object, const json& more) {
  object.update(more);
  return object;
}

json Effect(const std::string& name) { return {{{"file", "effects/" + name + ".json"}}}; }

int PixelsOf(const Picture& picture, int red, int green, int blue) {
  int count = 0;
  for (std::size_t i = 0; i < picture.rgba.size(); i += 4)
    count +=
        std::abs(picture.rgba[i] - red) + std::abs(picture.rgba[i + 1] - green) + std::abs(picture.rgba[i + 2] - blue) <
        6;
  return count;
}

struct Growth {
  const char* name;
  json text;
  json other;  // a further layer, or null
};

void PrintTo(const Growth& growth, std::ostream* out) { *out << growth.name; }

class AChangedText : public ::testing::TestWithParam<Growth> {};

TEST_P(AChangedText, EndsAsIfItHadBeenLoadedAndLetsTheSceneRest) {
  const auto objects = [](const json& words) {
    json all = {With(GetParam().text, {{"text", words}, {"pointsize", 5}, {"limitwidth", true}, {"maxwidth", 240}})};
    if (!GetParam().other.is_null()) all.push_back(GetParam().other);
    return all;
  };
  const TextWallpaper wallpaper(objects(kFollowsWords), kWords);
  PlainPlayer player(wallpaper.project);
  ASSERT_TRUE(player.waitUntil([&] { return player.rests(); }));
  for (const char* words :
       {"Hi", "The quick brown fox jumps over the lazy dog, and then over seven sleeping cats 🎈 too", "Ho"}) {
    const Picture loaded = PictureOf(objects(words));
    ASSERT_LT(PixelsOf(loaded, kClear[0], kClear[1], kClear[2]), 320 * 180 - 40);
    player.preview(json{{"words", words}}.dump());
    ASSERT_TRUE(player.comesToShow(loaded)) << keep(GetParam().name, player.shown(), loaded);
    EXPECT_TRUE(player.waitUntil([&] { return player.rests(); }));
  }
}

const json kShowsFirstLayer = {{"image", "models/mirrored.json"},
                               {"size", "300 160"},
                               {"instance", {{"textures", {"_rt_imageLayerComposite_1_a"}}}}};

INSTANTIATE_TEST_SUITE_P(
    , AChangedText,
    ::testing::Values(
        Growth{"Plain", json::object()},
        Growth{"OutlinedOnACard", {{"outline", true}, {"opaquebackground", true}, {"padding", 6}}},
        Growth{"BehindAnEffect", {{"effects", Effect("halved")}, {"horizontalalign", "left"}, {"origin", "30 90 0"}}},
        Growth{"AsATexture", {{"visible", false}}, kShowsFirstLayer},
        Growth{"AsATextureWithAnEffect", {{"visible", false}, {"effects", Effect("negative")}}, kShowsFirstLayer}),
    ::testing::PrintToStringParamName());

TEST(PlayedTexts, AnEffectWorksOnTheTextWhereItStands) {
  const json text = {{"text", "Ag\nHm"},
                     {"horizontalalign", "right"},
                     {"verticalalign", "top"},
                     {"opaquebackground", true},
                     {"padding", 8}};
  const Picture negative =
      PictureOf({With(text, {{"color", "0 1 1"}, {"backgroundcolor", "1 1 0"}, {"effects", Effect("negative")}})});
  const Picture direct = PictureOf({With(text, {{"color", "1 0 0"}, {"backgroundcolor", "0 0 1"}})});
  // Blending into the effect's picture thins its alpha at the edges of glyphs, by a quarter at most.
  EXPECT_LE(largestDifference(negative, direct), 56) << keep("text-effect", negative, direct);
  EXPECT_GT(PixelsOf(negative, 255, 0, 0), 100);
}

TEST(PlayedTexts, AHalfTransparentTextIsAsVisibleBehindAnEffectAsWithoutOne) {
  const json text = {{"text", "H"}, {"pointsize", 30}, {"alpha", 0.5}};
  EXPECT_GT(PixelsOf(PictureOf({text}), 153, 153, 179), 1500);
  EXPECT_GT(PixelsOf(PictureOf({With(text, {{"effects", Effect("halved")}})}), 153, 153, 179), 1000);
}

TEST(PlayedTexts, AnotherLayerShowsTheTextAsItsTexture) {
  const json text = {{"text", "Fg"},           {"horizontalalign", "left"},
                     {"verticalalign", "top"}, {"opaquebackground", true},
                     {"padding", 8},           {"backgroundcolor", "0 0.5 0"}};
  const Picture direct = PictureOf({text});
  int left = 320, right = 0, top = 180, bottom = 0;
  for (int y = 0; y < 180; ++y)
    for (int x = 0; x < 320; ++x)
      if (direct.at(x, y)[1] != kClear[1])
        left = std::min(left, x), right = std::max(right, x + 1), top = std::min(top, y),
        bottom = std::max(bottom, y + 1);
  const auto pair = [](double a, double b) { return std::to_string(a) + " " + std::to_string(b); };
  const json card = {{"size", pair(right - left, bottom - top)},
                     {"origin", pair((left + right) / 2.0, 180 - (top + bottom) / 2.0) + " 0"}};
  const Picture used = PictureOf({With(text, {{"visible", false}, {"origin", "0 0 0"}}), With(kShowsFirstLayer, card)});
  EXPECT_LE(largestDifference(used, direct), 56) << keep("text-texture", used, direct);
}

TEST(PlayedTexts, BlendModesMixWithWhatLiesBehind) {
  const json text = {{"text", "H"}, {"pointsize", 30}, {"color", "0.4 0.6 0.2"}};
  EXPECT_GT(PixelsOf(PictureOf({With(text, {{"colorBlendMode", 31}})}), 153, 204, 153), 1500);
  const Picture multiplied = PictureOf({With(text, {{"colorBlendMode", 2}})});
  EXPECT_GT(PixelsOf(multiplied, 20, 31, 20), 1500);
  EXPECT_GT(PixelsOf(multiplied, kClear[0], kClear[1], kClear[2]), 320 * 180 - 4000);
}

TEST(PlayedTexts, ParticlesSeeWhatTheGpuDraws) {
  const json styles[] = {
      json::object(),
      {{"msdf", true}},
      {{"outline", true}, {"outlinecolor", "0 1 0"}, {"dropshadow", true}, {"dropshadowcolor", "1 0 0"}},
      {{"blur", true}, {"outline", true}, {"outlinecolor", "0 0 1"}, {"alpha", 0.8}}};
  for (const json& style : styles) {
    const TextWallpaper files({With(style, {{"name", "t"},
                                            {"text", "Og🎈"},
                                            {"pointsize", 20},
                                            {"color", "1 0.8 0.6"},
                                            {"ledsource", true},
                                            {"padding", 12}})},
                              json::object(), {{"clearcolor", "0 0 0"}});
    const Picture shown = PlainPlayer(files.project).picture();
    testing::TestWallpaper wallpaper(files.folder.path());
    const auto scene = wallpaper.Parse();
    const std::string name = scene->runtime->nodes->ResolveLayerName("t");
    const TextLayerRenderFrame frame = scene->runtime->textCards->TextEmissionFrame(name).value();
    const int width = static_cast<int>(frame.size.x()) / 4, height = static_cast<int>(frame.size.y()) / 4;
    const auto small = scene->runtime->textCards->BuildTextEmissionImage(name, width, height);

    // The mean of the six by six pixels around each, without the middle two either way.
    double difference = 0, ink = 0;
    for (int i = 0; i < 4 * width * height; ++i) {
      if (i % 4 == 3) continue;
      const double x = 160 + frame.bounds.left + (i / 4 % width + 0.5) * frame.size.x() / width;
      const double y = 90 - frame.bounds.top + (i / 4 / width + 0.5) * frame.size.y() / height;
      double reduced = 0;
      for (const double dy : {-2.5, -1.5, 1.5, 2.5})
        for (const double dx : {-2.5, -1.5, 1.5, 2.5}) reduced += shown.at(int(x + dx), int(y + dy))[i % 4] / 16.0;
      difference += std::abs(reduced - small->slots[0].levels[0].pixels[i]);
      ink += reduced;
    }
    EXPECT_LT(difference, 0.1 * ink) << style;
  }
}

TEST(PlayedTexts, ParticlesBornFromAnOLeaveItsHoleEmpty) {
  const json letter = {{"text", "O"}, {"pointsize", 36}, {"color", "0 1 0"}, {"horizontalalign", "left"}};
  const TextWallpaper wallpaper(json{With(letter, {{"visible", false}}),
                                     {{"particle", "sparks.json"},
                                      {"origin", "10 20 0"},
                                      {"dependencies", {{{"id", 1}, {"index", 0}, {"type", "emitterimage"}}}}}});
  wallpaper.folder.Write(
      "materials/spark.json",
      R"({"passes": [{"shader": "genericparticle", "blending": "additive", "textures": ["util/white"]}]})");
  wallpaper.folder.Write("sparks.json", R"({"material": "materials/spark.json", "maxcount": 3000, "starttime": 0.01,
      "emitter": [{"name": "layerimage", "rate": 0, "instantaneous": 3000}],
      "initializer": [{"name": "lifetimerandom", "min": 1000, "max": 1000}, {"name": "sizerandom", "min": 4, "max": 4}],
      "renderer": [{"name": "sprite"}]})");
  const Picture sparks = PlainPlayer(wallpaper.project).picture(), ink = PictureOf(letter);

  int lit = 0, strays = 0;
  for (int y = 6; y < sparks.height - 6; ++y)
    for (int x = 6; x < sparks.width - 6; ++x) {
      if (sparks.at(x, y)[1] < 200) continue;
      bool nearInk = false;
      for (const int dy : {-6, 0, 6})
        for (const int dx : {-6, 0, 6}) nearInk |= ink.at(x + dx, y + dy)[1] > 200;
      ++(nearInk ? lit : strays);
    }
  EXPECT_GT(lit, 400) << keep("text-sparks", sparks, ink);
  EXPECT_EQ(strays, 0) << keep("text-sparks", sparks, ink);
}

TEST(PlayedTexts, NoTextKeepsTheOtherLayersFromPlaying) {
  const json text = {{"text", "Hello you\nthere"}, {"color", "1 0 0"}};
  json objects = {With(text, {{"font", "fonts/cut.ttf"}}), With(text, {{"font", "fonts/sixteen.ttf"}}),
                  With(text, {{"font", "fonts/sixteen.ttf"}, {"outline", true}})};
  for (const double extreme : {1e30, -1e30, 3e38})
    for (const char* member : {"pointsize", "spacing", "padding", "maxwidth", "dropshadowoffset", "outlinethickness"})
      for (const json& way : {json{{"opaquebackground", true}, {"limitwidth", true}, {"blockalign", true}},
                              json{{"effects", Effect("halved")}, {"outline", true}, {"dropshadow", true}}})
        objects.push_back(With(With(text, way), {{member, extreme}}));
  objects.push_back({{"text", "H"}, {"pointsize", 30}, {"color", "0 1 0"}});
  const TextWallpaper wallpaper(objects);
  wallpaper.folder.Write("fonts/cut.ttf", testing::FontBytes("Liberation Sans").substr(0, 40'000));
  wallpaper.folder.Write("fonts/sixteen.ttf", testing::FontOfSixteenUnits());
  EXPECT_GT(PixelsOf(PlainPlayer(wallpaper.project).picture(), 0, 255, 0), 1500);
}

TEST(PlayedTexts, AMillionCharactersAreDrawn) {
  std::string words;
  while (words.size() < 1'000'000) words += "all work and no play ";
  const Picture shown =
      PictureOf({{{"text", words}, {"pointsize", 12}, {"color", "0 1 0"}, {"limitwidth", true}, {"maxwidth", 2000}}});
  EXPECT_GT(PixelsOf(shown, 0, 255, 0), 1500);
}

}  // namespace
}  // namespace zadaradud
