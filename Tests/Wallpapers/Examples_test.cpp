// Every wallpaper of Examples/, beside what ImageMagick or a formula makes of the same pictures.
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <filesystem>
#include <numbers>
#include <string>
#include <utility>
#include <vector>

#include "Platform/Gpu/TestValidation.h"
#include "Scene/SceneSwitches.h"
#include "Tests/Wallpapers/Player.h"
#include "Utils/Testing.h"

namespace wallpapers {
namespace {

using zadaradud::testing::TemporaryFolder;

const std::string kRoot = std::filesystem::path(ZORVANE_TESTS).parent_path();
const std::string kCanvas = "-size 320x180 'xc:rgb(20%,20%,40%)'";

std::string project(const std::string& example) { return kRoot + "/Examples/" + example + "/project.json"; }
std::string pictures(const std::string& example) { return kRoot + "/Examples/" + example + "/materials"; }

std::string text(double number) { return std::to_string(number); }
std::string text(int number) { return std::to_string(number); }

std::string place(const std::string& picture, int x, int y) {
  return " " + picture + " -geometry +" + text(x) + "+" + text(y) + " -composite";
}

std::string stainedGlass() {
  std::string panes = "sunset.png";
  int position = 0;
  for (const char* mode :
       {"Darken", "Multiply", "ColorBurn", "LinearBurn", "Lighten", "Screen", "ColorDodge", "LinearDodge", "Overlay",
        "PegtopLight", "HardLight", "LinearLight", "Difference", "Exclusion", "MinusSrc"}) {
    const std::string pane = position == 2 ? "'(' pane.png -channel A -evaluate multiply 0.5 +channel ')'" : "pane.png";
    panes += " -compose " + std::string(mode) + place(pane, 4 + 64 * (position % 5), 10 + 60 * (position / 5));
    ++position;
  }
  return panes;
}

std::string stillWater() {
  const auto negative = [](const std::string& part) {
    return "'(' shore.png -crop " + part + " +repage -channel RGB -negate +channel ')'";
  };
  return "shore.png" + place("boat.png", 28, 16) + place(negative("100x60+110+90"), 110, 90) +
         place(negative("80x60+220+30"), 220, 30);
}

std::string window(const std::string& view, const std::string& curtain, bool flowers) {
  return kCanvas + place(view, 80, 45) + place("'(' -size 60x140 'xc:rgb(" + curtain + ")' ')'", 20, 20) +
         (flowers ? place("flowers.png", 260, 120) : "");
}
const std::string kWindow = window("'(' hills.png -channel A -evaluate set 50% +channel ')'", "80%,20%,10%", true);
const std::string kOtherWindow = window("sea.png", "0%,50%,100%", false);
constexpr char kOtherChoices[] = R"({"curtain": "0 0.5 1", "daylight": 1, "flowers": false, "view": "sea"})";

std::string afterglow() {
  const std::string lamp = "'(' lamp.png -channel RGB -evaluate multiply 0.5 +channel ')'";
  return kCanvas + place(lamp, 32, 42) + place(lamp, 192, 42) + " -compose LinearDodge" + place("spark.png", 136, 66);
}

std::string affine(std::array<double, 6> matrix) {
  std::string numbers;
  for (const double number : matrix) numbers += text(number) + " ";
  return " -filter point -interpolate bilinear -distort AffineProjection '" + numbers + "'";
}

// A picture on the canvas, by its middle; turned against the clock.
std::string turned(const std::string& picture, int width, int height, std::array<double, 2> middle, double angle,
                   double scale) {
  const double cosine = scale * std::cos(angle), sine = scale * std::sin(angle);
  return place("'(' " + picture + " -virtual-pixel transparent -define distort:viewport=320x180+0+0" +
                   affine({cosine, -sine, sine, cosine, middle[0] - (cosine * width + sine * height) / 2,
                           middle[1] - (cosine * height - sine * width) / 2}) +
                   " +repage ')'",
               0, 0);
}

std::string wildflower() {
  std::string all =
      "meadow.png '(' meadow.png -channel R -evaluate multiply 0.2 -channel G -evaluate multiply 0.4 "
      "-channel B -evaluate multiply 0.6 +channel ')' masks/hill.png -composite";
  const auto flower = [&](std::array<double, 2> middle, double angle, double scale, const char* const(&colours)[2]) {
    for (int petal = 0; petal < 8; ++petal) {
      const double towards = angle + petal * std::numbers::pi / 4, away = 32 * scale;
      all += turned("'(' petal.png -color-matrix '" + std::string(colours[petal % 2]) + "' ')'", 36, 56,
                    {middle[0] - away * std::sin(towards), middle[1] - away * std::cos(towards)}, towards, scale);
    }
    all += turned("heart.png", 36, 36, middle, angle, scale);
  };
  flower({110, 90}, 0.2, 1.25, {"1 0 0 0 0.9 0 0 0 0.3", "1 0 0 0 0.5 0 0 0 0.2"});
  // The bud stands in the flower's frame.
  const double x = 1.25 * (92 * std::cos(0.2) - 16 * std::sin(0.2)),
               y = 1.25 * (92 * std::sin(0.2) + 16 * std::cos(0.2));
  flower({110 + x, 90 - y}, 0.7, 0.625, {"1 0 0 0 0.6 0 0 0 0.9", "0.7 0 0 0 0.4 0 0 0 1"});
  return all;
}

struct Example {
  const char* name;
  std::string expected;
  unsigned frames = 3;
  bool highDynamicRange = false;
};

void PrintTo(const Example& example, std::ostream* out) { *out << example.name; }

class Examples : public ::testing::TestWithParam<Example> {};

TEST_P(Examples, ShowWhatTheirPicturesAddUpTo) {
  const Example& example = GetParam();
  Player player({.source = project(example.name), .highDynamicRange = example.highDynamicRange});
  const Picture shown = player.picture(example.frames);
  EXPECT_EQ(player.problem(), "");
  const Picture expected = converted(pictures(example.name), example.expected, 320, 180);
  EXPECT_LE(largestDifference(shown, expected), 2) << keep(example.name, shown, expected);
}

INSTANTIATE_TEST_SUITE_P(, Examples,
                         ::testing::Values(Example{"stained-glass", stainedGlass()},
                                           Example{"still-water", stillWater()}, Example{"afterglow", afterglow(), 30},
                                           Example{"sunspot", kCanvas + place("sun.png", 80, 30), 3, true},
                                           Example{"window", kWindow}, Example{"wildflower", wildflower()}),
                         [](const auto& info) {
                           std::string name = info.param.name;
                           std::erase(name, '-');
                           return name;
                         });

// Drawn so many times larger than the canvas.
std::string postcards(int scale) {
  const std::string size = text(320 * scale) + "x" + text(180 * scale);
  std::string all = "-size " + size + " 'xc:rgb(20%,20%,40%)'";
  const auto card = [&](const std::string& picture, int width, int height, int x, int y) {
    all += place("'(' " + picture + " -virtual-pixel edge -define distort:viewport=" + text(width * scale) + "x" +
                     text(height * scale) + affine({double(scale), 0, 0, double(scale), 0, 0}) + " +repage ')'",
                 x * scale, y * scale);
  };
  // The nine alignments shift cards that are 70 by 54 apart by half a card each.
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column) card("card.png", 48, 32, 60 + 46 * column, 36 + 38 * row);
  card("card.png -rotate -90 +repage", 32, 48, 274, 32);
  const double cosine = scale * std::cos(std::numbers::pi / 6), sine = scale * 0.5;
  return all + place("'(' leaf.png -virtual-pixel transparent -define distort:viewport=" + size + "+0+0" +
                         affine({cosine, -sine, sine, cosine, 130 * scale - 30 * cosine - 22 * sine,
                                 100 * scale + 30 * sine - 22 * cosine}) +
                         " +repage ')'",
                     0, 0);
}

// A picture of the canvas on a larger or smaller surface, black around it.
std::string placed(const std::string& canvas, int width, int height, const std::array<double, 4>& area) {
  const auto& [x, y, scaleX, scaleY] = area;
  const int left = std::max(int(x), 0), top = std::max(int(y), 0);
  const std::string visible = text(std::min(width - left, int(320 * scaleX + std::min(x, 0.0)))) + "x" +
                              text(std::min(height - top, int(180 * scaleY + std::min(y, 0.0)))) + "+" + text(left) +
                              "+" + text(top);
  return "-size " + text(width) + "x" + text(height) + " xc:black '(' " + canvas +
         " -virtual-pixel edge -define distort:viewport=" + visible + affine({scaleX, 0, 0, scaleY, x, y}) +
         " ')' -flatten";
}

TEST(Postcards, LieWhereTheyAreAlignedOnEverySurface) {
  const struct {
    int width, height;
    std::array<double, 4> areas[4];  // by scaling mode: none, stretch, fit, fill
  } surfaces[] = {
      {320, 180, {{0, 0, 1, 1}, {0, 0, 1, 1}, {0, 0, 1, 1}, {0, 0, 1, 1}}},
      {480, 360, {{80, 90, 1, 1}, {0, 0, 1.5, 2}, {0, 45, 1.5, 1.5}, {-80, 0, 2, 2}}},
      {160, 90, {{-80, -45, 1, 1}, {0, 0, 0.5, 0.5}, {0, 0, 0.5, 0.5}, {0, 0, 0.5, 0.5}}},
  };
  for (const auto& [width, height, areas] : surfaces) {
    for (int mode = 0; mode < 4; ++mode) {
      const std::string name = "postcards-" + text(width) + "x" + text(height) + "-" + text(mode);
      Player player({.source = project("postcards"), .width = width, .height = height, .scaling = mode});
      const Picture shown = player.picture();
      const Picture expected =
          converted(pictures("postcards"), placed(postcards(1), width, height, areas[mode]), width, height);
      EXPECT_LE(largestDifference(shown, expected), 2) << player.problem() << keep(name, shown, expected);
    }
  }
}

TEST(Postcards, AreDrawnAsFinelyAsTheScreenWhenAsked) {
  zadaradud::SetSceneResolution(zadaradud::SceneResolution::Screen);
  Player player({.source = project("postcards"), .width = 640, .height = 360});
  const Picture shown = player.picture();
  zadaradud::SetSceneResolution(zadaradud::SceneResolution::Source);
  const Picture expected = converted(pictures("postcards"), postcards(2), 640, 360);
  EXPECT_LE(largestDifference(shown, expected), 2) << keep("postcards-fine", shown, expected);
}

TEST(Window, FollowsTheUsersChoices) {
  const Picture expected = converted(pictures("window"), kOtherWindow, 320, 180);
  Player saved({.source = project("window"), .choices = kOtherChoices});
  const Picture shown = saved.picture();
  EXPECT_LE(largestDifference(shown, expected), 2) << keep("window-saved", shown, expected);

  for (const auto change : {&Player::choose, &Player::preview}) {
    Player live({.source = project("window")});
    live.picture();
    (live.*change)(kOtherChoices);
    EXPECT_TRUE(live.waitFor([&](const Picture& now) { return largestDifference(now, expected) <= 2; }))
        << (change == &Player::choose ? "chosen: " : "previewed: ") << keep("window-live", live.picture(), expected);
  }
}

TEST(StillWater, IsTheSameOutOfAPackage) {
  const TemporaryFolder folder;
  const std::string package = folder.path() / "scene.pkg";
  const std::string pack =
      "python3 '" + kRoot + "/Tests/pack.py' '" + kRoot + "/Examples/still-water' '" + package + "'";
  ASSERT_EQ(std::system(pack.c_str()), 0);
  std::filesystem::copy(project("still-water"), folder.path() / "project.json");
  const Picture expected = converted(pictures("still-water"), stillWater(), 320, 180);
  for (const std::string& source : {package, std::string(folder.path() / "project.json")}) {
    Player player({.source = source});
    const Picture shown = player.picture();
    EXPECT_LE(largestDifference(shown, expected), 2) << source << player.problem() << keep("package", shown, expected);
  }
}

// What lies below a card with effects is drawn onto what the card shows, and the effects change both.
TEST(StillWater, ACardHoldsTheLayersBelowIt) {
  const TemporaryFolder folder;
  std::filesystem::copy(kRoot + "/Examples/still-water", folder.path(), std::filesystem::copy_options::recursive);
  std::string scene = zadaradud::testing::ReadFile(folder.path() / "scene.json");
  scene.insert(scene.rfind(']'), R"(, {"id": 6, "name": "Boat on the card", "image": "models/boat.json",
                                       "origin": "0 0 0", "parent": 5})");
  folder.Write("scene.json", scene);
  const std::string card =
      "'(' shore.png -crop 80x60+220+30 +repage boat.png -geometry +8+6 -composite -channel RGB -negate ')'";
  const Picture expected = converted(pictures("still-water"), stillWater() + place(card, 220, 30), 320, 180);
  Player player({.source = folder.path() / "project.json"});
  const Picture shown = player.picture();
  EXPECT_LE(largestDifference(shown, expected), 2) << player.problem() << keep("card", shown, expected);
}

TEST(Flipbook, ShowsOnlyThePictureOfAPaddedTextureAndTurnsItsPages) {
  Player player({.source = project("flipbook")});
  const Picture shown = player.picture();
  ASSERT_EQ(shown.width, 320);
  int wrong = 0;
  for (int y = 0; y < 60; ++y) {
    for (int x = 0; x < 100; ++x) {
      const std::uint8_t* const colour = shown.at(50 + x, 60 + y);
      wrong += std::abs(colour[0] - 255 * x / 99.0) > 2 || std::abs(colour[1] - 255 * y / 59.0) > 2 ||
               std::abs(colour[2] - 127.5) > 2;
    }
  }
  EXPECT_EQ(wrong, 0) << keep("flipbook", shown, shown);

  // One pose fades to red, the other to blue.
  const auto pose = [](std::size_t bright) {
    return [bright](const Picture& now) {
      for (int y = 0; y < 32; ++y)
        for (std::size_t i = 0; i < 3; ++i)
          if (std::abs(now.at(224 + y, 74 + y)[i] - (i == bright ? 255 * y / 31.0 : 51)) > 2) return false;
      return true;
    };
  };
  for (const std::size_t bright : {0, 2, 0}) EXPECT_TRUE(player.waitFor(pose(bright))) << bright;

  // The same from a sheet that is stored with more than its picture.
  const TemporaryFolder folder;
  std::filesystem::copy(kRoot + "/Examples/flipbook", folder.path(), std::filesystem::copy_options::recursive);
  std::string sheet = zadaradud::testing::ReadFile(folder.path() / "materials/runner.tex");
  constexpr std::size_t kHeightOfPicture = 38;
  ASSERT_EQ(std::exchange(sheet.at(kHeightOfPicture), 24), 32);
  folder.Write("materials/runner.tex", sheet);
  Player padded({.source = folder.path() / "project.json"});
  ASSERT_EQ(padded.picture().width, 320);
  for (const std::size_t bright : {0, 2}) EXPECT_TRUE(padded.waitFor(pose(bright))) << bright;
}

TEST(Flipbook, ShowsTheUsersPictureInPlaceOfASheet) {
  const TemporaryFolder folder;
  std::filesystem::copy(kRoot + "/Examples/flipbook", folder.path(), std::filesystem::copy_options::recursive);
  std::string material = zadaradud::testing::ReadFile(folder.path() / "materials/runner.json");
  folder.Write("materials/runner.json",
               material.insert(material.find("\"textures\""), R"("usertextures": ["photo"], )"));
  folder.Write("project.json", R"({"type": "scene", "general": {"properties": {"photo": {"value": ""}}}})");
  const std::string photo = kRoot + "/Examples/stained-glass/materials/pane.png";
  Player player({.source = folder.path() / "project.json", .choices = R"({"photo": ")" + photo + "\"}"});
  const Picture shown = player.picture();
  ASSERT_EQ(shown.width, 320);
  // Red grows to the right, green shrinks, and blue grows downwards.
  for (const auto& [x, y] : {std::pair{226, 76}, {252, 80}, {240, 103}}) {
    const double right = (x + 0.5 - 224) / 32, down = (y + 0.5 - 74) / 32;
    const std::uint8_t* const colour = shown.at(x, y);
    EXPECT_NEAR(colour[0], 255 * right, 6) << x;
    EXPECT_NEAR(colour[1], 255 * (1 - right), 6) << x;
    EXPECT_NEAR(colour[2], 255 * down, 6) << y;
  }
}

TEST(Lantern, GlowsAsMuchAsItsLightIsBrighterThanTheThreshold) {
  Player player({.source = project("lantern")});
  const Picture shown = player.picture();
  ASSERT_EQ(shown.width, 320);
  // Half of the flame's light is above the threshold. It spreads, and little of it is lost in rounding.
  const std::array<double, 3> flame = {0.6, 0.4, 0.2};
  for (std::size_t i = 0; i < 3; ++i) {
    double light = 0;
    for (int y = 0; y < 180; ++y)
      for (int x = 0; x < 320; ++x) light += shown.at(x, y)[i] / 255.0;
    EXPECT_NEAR(light / (1600 * flame[i]), 1.45, 0.05) << "channel " << i;
  }
  const auto red = [&](int x, int y) { return int(shown.at(x, y)[0]); };
  EXPECT_GT(red(160, 90), 0.8 * 255);
  EXPECT_GT(red(184, 90), 10) << "beside the flame";
  EXPECT_GT(red(184, 90), red(200, 90));
  EXPECT_EQ(red(300, 90), 0);
  for (int away = 1; away < 60; away += 4) {
    EXPECT_NEAR(red(160 + away, 90), red(159 - away, 90), 3) << away;
    EXPECT_NEAR(red(160, 90 + away), red(160, 89 - away), 3) << away;
  }
}

TEST(Panorama, FadesFromViewToView) {
  Player player({.source = project("panorama")});
  const auto view = [](int left) {
    return converted(pictures("panorama"), "coast.png -crop 320x180+" + text(left) + "+0 +repage", 320, 180);
  };
  const Picture views[] = {view(0), view(320)};
  for (const Picture& expected : views) {
    EXPECT_TRUE(player.waitFor([&](const Picture& now) { return largestDifference(now, expected) <= 2; }))
        << keep("panorama", player.picture(), expected);
  }
  // In between, one colour covers all of the picture alike.
  constexpr std::array<double, 3> kCover = {80.3, 34.4, 28.7};
  EXPECT_TRUE(player.waitFor([&](const Picture& now) {
    const double covered = (views[1].at(0, 0)[1] - now.at(0, 0)[1]) / (views[1].at(0, 0)[1] - kCover[1]);
    if (covered < 0.3 || covered > 0.9) return false;
    for (const auto& [x, y] : {std::pair(0, 0), {319, 0}, {160, 90}, {0, 179}, {319, 179}}) {
      for (std::size_t i = 0; i < 3; ++i) {
        const double mixed = views[1].at(x, y)[i] * (1 - covered) + kCover[i] * covered;
        if (std::abs(now.at(x, y)[i] - mixed) > 3) return false;
      }
    }
    return true;
  }));
}

// Its sky and its water move, so a small picture must do.
TEST(NorthernLake, LooksAsItDid) {
  Player player({.source = project("northern-lake"), .width = 480, .height = 270});
  const Picture shown = player.picture();
  const Picture stored = converted(kRoot + "/Tests/Fixtures", "northern-lake.png", 48, 27);
  ASSERT_EQ(shown.width, 480);
  ASSERT_EQ(stored.width, 48);
  Picture small{48, 27, {}};
  double difference = 0;
  for (int y = 0; y < 27; ++y) {
    for (int x = 0; x < 48; ++x) {
      for (int channel = 0; channel < 4; ++channel) {
        int sum = 0;
        for (int i = 0; i < 100; ++i) sum += shown.at(x * 10 + i % 10, y * 10 + i / 10)[channel];
        small.rgba.push_back(std::uint8_t(sum / 100));
        if (channel < 3) difference += std::abs(sum / 100 - stored.at(x, y)[channel]);
      }
    }
  }
  EXPECT_LE(difference / (48 * 27 * 3), 3) << keep("northern-lake", small, stored);
  EXPECT_LE(largestDifference(small, stored), 40) << keep("northern-lake", small, stored);
}

}  // namespace
}  // namespace wallpapers
