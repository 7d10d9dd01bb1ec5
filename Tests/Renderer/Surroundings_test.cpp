// What happens to a scene's picture on its way to the screen: the blurred backdrop, the upscaler, and extended range.
#include <gmock/gmock.h>

#include <cmath>
#include <cstring>

#include "Tests/Renderer/PlainPlayer.h"
#include "Tests/Renderer/WallpaperFolder.h"

namespace wallpapers {
namespace {

using zadaradud::testing::TemporaryFolder;

constexpr int kWidth = 320, kHeight = 180;

std::string size(int width, int height) { return std::to_string(width) + "x" + std::to_string(height); }

// One picture of strong colours and edges, without any symmetry.
class Painting : public WallpaperFolder {
 public:
  Painting(int width, int height) : WallpaperFolder(width, height), width(width), height(height) {
    const std::string name = paint(
        "-size 200x200 gradient:orange-navy -fill lime -draw 'circle 70,95 70,125' -fill white -draw 'polygon 110,20 "
        "190,110 120,170' -fill red -draw 'rectangle 10,130 95,150' -resize " +
        size(width, height) + "!");
    file = path() + "/materials/" + name + ".png";
    addPicture(name, width, height);
  }

  // The whole of it, as ImageMagick makes it.
  Picture backdrop(bool inLinearLight = false, bool flipped = false) const {
    const double zoom = std::max(double(kWidth) / width, double(kHeight) / height);
    return converted(path(),
                     file + " -alpha off" + (inLinearLight ? " -colorspace RGB" : "") +
                         " -filter box -resize 128x128 -virtual-pixel edge -gaussian-blur 9x3 -filter spline -resize " +
                         size(int(std::lround(width * zoom)), int(std::lround(height * zoom))) +
                         "! -gravity center -extent " + size(kWidth, kHeight) + " -evaluate multiply 0.7" +
                         (inLinearLight ? " -colorspace sRGB" : "") + (flipped ? " -flop" : ""),
                     kWidth, kHeight);
  }

  bool showsAt(int x, int y) const {
    const double zoom = std::min(double(kWidth) / width, double(kHeight) / height);
    return std::abs(x + 0.5 - kWidth / 2.0) < width * zoom / 2 && std::abs(y + 0.5 - kHeight / 2.0) < height * zoom / 2;
  }
  double inBands(const Picture& a, const Picture& b) const {
    return meanDifference(a, b, [&](int x, int y) { return !showsAt(x, y); });
  }

  const int width, height;
  std::string file;
};

Picture snapshot(const std::string& project, const std::string& scaling) {
  const TemporaryFolder folder;
  const std::string path = folder.path().string();
  const std::string command = "XDG_CACHE_HOME=" + path + " XDG_STATE_HOME=" + path + " " ZORVANE_PROGRAM " snapshot " +
                              project + " " + path + "/shown.png --size " + size(kWidth, kHeight) + " --scaling " +
                              scaling;
  return std::system(command.c_str()) == 0 ? converted(path, "shown.png", kWidth, kHeight) : Picture{};
}

TEST(Backdrop, OfTheProgramIsImageMagicksBesideTheFittedPicture) {
  // The second is long enough to be shrunk in two steps.
  for (const auto& [width, height] : {std::pair{200, 360}, {1280, 160}}) {
    const Painting painting(width, height);
    const Picture shown = snapshot(painting.project(), "backdrop"), fitted = snapshot(painting.project(), "fit");
    const Picture expected = painting.backdrop();
    EXPECT_LE(painting.inBands(shown, expected), 3) << keep("backdrop", shown, expected);
    EXPECT_GT(painting.inBands(fitted, expected), 30);
    EXPECT_EQ(meanDifference(shown, fitted, [&](int x, int y) { return painting.showsAt(x, y); }), 0);
  }
}

TEST(Backdrop, IsBlurredInLinearLightAndFlippedWithThePicture) {
  for (const bool hdr : {false, true}) {
    Painting painting(200, 360);
    painting.scene["general"].update({{"bloom", hdr}, {"hdr", hdr}, {"bloomhdrstrength", 0}});
    const PlainPlayer player({painting.project(), kWidth, kHeight, 4, 4});
    const Picture shown = player.shown();
    EXPECT_LE(painting.inBands(shown, painting.backdrop(hdr)), 3) << keep("backdrop", shown, painting.backdrop(hdr));
    EXPECT_GT(painting.inBands(shown, painting.backdrop(!hdr)), 10);

    tev_scene_zadaradud_set_property_bool(player.scene, tev_property_horizontal_flip(), true);
    const Picture flipped = painting.backdrop(hdr, true);
    ASSERT_GT(painting.inBands(shown, flipped), 10);
    EXPECT_TRUE(eventually([&] { return painting.inBands(player.shown(), flipped) <= 3; }));
  }
}

TEST(Upscaler, ComesNearerToTheFullSizeThanPlainEnlargement) {
  WallpaperFolder wallpaper(160, 90);
  wallpaper.addPicture(wallpaper.paint("-size 160x90 xc:navy -fill white -draw 'polygon 20,10 140,30 60,80' -fill red "
                                       "-draw 'circle 120,60 120,80'"),
                       160, 90);
  const PlainPlayer player({wallpaper.project(), 160, 90});
  const auto next = [&](const Picture& before) {
    EXPECT_TRUE(eventually([&] { return player.shown().rgba != before.rgba; }));
    return player.shown();
  };
  const Picture full = player.shown();
  tev_scene_zadaradud_set_render_scale(player.scene, 0.5);
  const Picture plain = next(full);
  tev_set_metalfx_upscaling_enabled(true);
  const Picture upscaled = next(plain);
  tev_set_metalfx_upscaling_enabled(false);
  EXPECT_LT(meanDifference(upscaled, full), 0.9 * meanDifference(plain, full));
}

// Of the colours on a layer of floats; 0 while it shows another format.
float brightest(const PlainPlayer& player) {
  std::uint32_t width = 0, height = 0;
  const std::vector<std::byte> bytes = player.screen->picture(*player.layer, width, height);
  if (bytes.size() != std::size_t{width} * height * 8) return 0;
  float most = 0;
  for (std::size_t i = 0; i < bytes.size(); i += 2) {
    std::uint16_t half = 0;
    std::memcpy(&half, &bytes[i], 2);
    if (i % 8 != 6 && half < 0x8000)
      most = std::max(most, std::ldexp(1 + float(half & 1023) / 1024, (half >> 10) - 15));
  }
  return most;
}

TEST(ExtendedRange, FollowsTheHeadroomOfTheScreenAndLeavesTheLayerAsItWas) {
  WallpaperFolder wallpaper(64, 36);
  wallpaper.scene["general"].update({{"bloom", true}, {"hdr", true}, {"bloomhdrstrength", 0}});
  wallpaper.addPicture("util/white", 20, 20)["brightness"] = 8;
  gpu::DisplayInfo display{.id = 1, .headroom = 2.5f, .potentialHeadroom = 4};
  PlainPlayer player({.project = wallpaper.project(), .postProcessing = 5, .display = display, .rests = true});

  ASSERT_TRUE(
      eventually([&] { return brightest(player) > 1.5f && tev_scene_zadaradud_update_mode(player.scene) == 1; }));
  EXPECT_EQ(player.layer->output(),
            (gpu::LayerOutput{gpu::Format::RGBA16F, gpu::ColorSpace::ExtendedLinearSRGB, true}));
  EXPECT_LE(brightest(player), 2.5f);

  display.headroom = 3.5f;
  player.screen->setInfo(display);
  ASSERT_TRUE(eventually([&] { return brightest(player) > 2.5f; }));
  EXPECT_LE(brightest(player), 3.5f);

  player.askForPoster("eight bits");
  ASSERT_TRUE(eventually([&] { return !player.posters.empty() && player.posters.back().context == "eight bits"; }));
  EXPECT_EQ(player.posters.back().picture.at(32, 18)[0], 255);
  EXPECT_NEAR(player.posters.back().picture.at(1, 1)[2], 0.4 * 255, 2) << "encoded once";

  player.stop();
  EXPECT_EQ(player.layer->output(), gpu::LayerOutput{});
}

}  // namespace
}  // namespace wallpapers
