#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "Api/TestPlaying.h"

namespace zadaradud::testing {
namespace {

TEST(ImageFilter, WithoutItsTableThePictureIsShownAsItIs) {
  const PlainWallpaper wallpaper("0 1 0");
  wallpaper.write("materials/lut/warm.tex", "");
  const std::string table = wallpaper.path() / "materials/lut/warm.tex";
  ASSERT_EQ(
      std::system(("python3 " ZORVANE_TESTS "/Fixtures/write_colour_table.py 2 2 " + table + " >/dev/null").c_str()),
      0);
  for (const std::string name : {"warm", "cold", "warm.tex"}) {
    LogCapture log;
    Playing playing("");
    const tev_user_options options{false, 50, 50, 50, 50, name.c_str(), 100, false, true, 100};
    ASSERT_EQ(tev_scene_zadaradud_set_user_options(playing.scene, &options), 0);
    playing.play(wallpaper.project());
    ASSERT_TRUE(TestHost::waitFor([&] { return playing.frames() > 0 && playing.green(32, 18) >= 0; }));
    const bool found = name == "warm";
    EXPECT_NEAR(playing.green(32, 18), found ? 13 + 61 : 255, 1) << name;
    EXPECT_THAT(log.Take(), ::testing::Contains(::testing::StartsWith("1 ")).Times(found ? 0 : 1)) << name;
  }
}

}  // namespace
}  // namespace zadaradud::testing
