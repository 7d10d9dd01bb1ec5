// Layers whose picture another layer shows.
#include <gtest/gtest.h>

#include <fstream>

#include "Tests/Renderer/SteppedPlayer.h"
#include "Tests/Renderer/WallpaperFolder.h"

namespace wallpapers {
namespace {

constexpr int kWidth = 64, kHeight = 32;
constexpr char kPictureOfFirstLayer[] = "_rt_imageLayerComposite_1_a";
constexpr char kDisc[] = "-size 32x32 xc:none +antialias -fill orange -draw 'circle 16,16 16,2'";

SteppedPlayer::Pixels PictureOf(const WallpaperFolder& folder) {
  SteppedPlayer player({.project = folder.project(), .width = kWidth, .height = kHeight});
  return player.frame();
}

int Red(const SteppedPlayer::Pixels& picture, int x, int y) {
  return static_cast<int>(picture[4 * (y * kWidth + x) + 2]);
}

TEST(SharedPictures, ALayerWhoseEffectsAreAllOffLooksLikeOneWithout) {
  WallpaperFolder folder(kWidth, kHeight);
  folder.properties["tinted"] = {{"type", "bool"}, {"value", false}};
  folder.addPicture(folder.paint(kDisc), 32, 32)["origin"] = "16 16 0";
  folder.addPicture(kPictureOfFirstLayer, 32, 32)["origin"] = "48 16 0";
  const SteppedPlayer::Pixels plain = PictureOf(folder);
  ASSERT_EQ(Red(plain, 16, 16), 255);
  ASSERT_EQ(Red(plain, 48, 16), 255);

  const std::string tint = folder.effectOf("tint");
  for (const Json& effect : {Json{{"file", tint}, {"visible", false}},
                             Json{{"file", tint}, {"visible", {{"user", "tinted"}, {"value", true}}}},
                             Json{{"file", "effects/missing.json"}}}) {
    folder.scene["objects"][0]["effects"] = Json::array({effect});
    EXPECT_TRUE(PictureOf(folder) == plain) << effect;
  }
}

TEST(SharedPictures, ParticlesCutNoHolesIntoEachOther) {
  WallpaperFolder folder(kWidth, kHeight);
  const auto at = [](const char* origin) {
    return Json{{"name", "boxrandom"}, {"origin", origin}, {"distancemax", "0 0 0"}, {"rate", 0}, {"instantaneous", 1}};
  };
  const auto always = [](const char* name, int value) { return Json{{"name", name}, {"min", value}, {"max", value}}; };
  std::ofstream(folder.path() + "/discs.json")
      << Json{{"material", folder.material("genericparticle", "translucent", {folder.paint(kDisc)})},
              {"maxcount", 2},
              {"emitter", {at("-5 0 0"), at("5 0 0")}},
              {"initializer", {always("lifetimerandom", 10), always("sizerandom", 28)}},
              {"renderer", Json::array({{{"name", "sprite"}}})}};
  folder.scene["objects"].push_back({{"id", 1}, {"name", "Discs"}, {"particle", "discs.json"}, {"origin", "32 16 0"}});
  const SteppedPlayer::Pixels direct = PictureOf(folder);

  // This layer hides the particles behind their own picture.
  folder.addLayer(folder.model(folder.material("genericimage2", "normal", {kPictureOfFirstLayer}), kWidth, kHeight));
  const SteppedPlayer::Pixels shown = PictureOf(folder);

  int covered = 0, holes = 0;
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      if (Red(direct, x, y) < 255) continue;
      ++covered;
      holes += Red(shown, x, y) < 250;
    }
  }
  EXPECT_GT(covered, 500);
  EXPECT_EQ(holes, 0);
}

}  // namespace
}  // namespace wallpapers
