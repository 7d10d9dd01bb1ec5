// A new render graph takes over from the last one what is unchanged. No picture may show that.
#include <gtest/gtest.h>

#include <random>

#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/RuntimeLayers.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Scene.h"
#include "Tests/Renderer/SteppedPlayer.h"
#include "Tests/Renderer/WallpaperFolder.h"

namespace wallpapers {
namespace {

constexpr int kSide = 48;

// In each frame a layer is made, one is destroyed and one stretched, by chance.
std::vector<SteppedPlayer::Pixels> play(const WallpaperFolder& wallpaper, const std::vector<std::string>& templates,
                                        bool fromNothing) {
  SteppedPlayer player({wallpaper.project(), kSide, kSide});
  zadaradud::SceneRuntimeContext& runtime = *player.scene().runtime;
  std::mt19937 random(1);
  const auto length = [&] { return float(4 + random() % (kSide - 8)); };
  std::vector<std::string> made;
  std::vector<SteppedPlayer::Pixels> frames;
  for (int frame = 0; frame < 40; ++frame) {
    if (made.size() > 4) {
      const auto gone = made.begin() + random() % made.size();
      EXPECT_TRUE(runtime.runtimeLayers->DestroyLayer(*gone, nullptr));
      made.erase(gone);
    }
    made.push_back(runtime.runtimeLayers->CreateLayerFromTemplate(templates[random() % templates.size()], {}, {}));
    runtime.layers->SetNodeTranslate(made.back(), {length(), length(), 0});
    const std::string stretched =
        frame % 3 == 0 ? "Layer " + std::to_string(1 + frame % 2) : made[random() % made.size()];
    EXPECT_TRUE(runtime.layers->SetNodeSize(stretched, {length(), length()})) << stretched;

    player.tick();
    if (fromNothing) {
      player.renderer().clearLastRenderGraph();
      player.rebuild();
    }
    EXPECT_TRUE(player.draw());
    frames.push_back(player.shown());
  }
  return frames;
}

TEST(Rebuilds, ShowWhatAGraphMadeFromNothingShows) {
  const zadaradud::testing::LogCapture quiet;
  WallpaperFolder wallpaper(kSide, kSide);
  const std::string picture = wallpaper.borrow("afterglow/materials/lamp.png");
  wallpaper.addPicture(picture, 40, 40)["effects"] = {{{"file", wallpaper.effectOf("wave")}},
                                                      {{"file", wallpaper.effectOf("blur")}}};
  wallpaper.addPicture(picture, 20, 30);
  const std::vector<std::string> templates{
      wallpaper.model(wallpaper.material("tint", "translucent", {picture}, {{"color", "1 0 0"}}), 12, 12),
      wallpaper.model(wallpaper.material("tint", "additive", {picture}, {{"color", "0 1 0"}}), 12, 12),
      wallpaper.model(wallpaper.material("wave", "translucent", {picture}), 16, 8)};

  const auto frames = play(wallpaper, templates, false), expected = play(wallpaper, templates, true);
  for (std::size_t i = 0; i < frames.size(); ++i) {
    EXPECT_TRUE(frames[i] == expected[i]) << "frame " << i;
    EXPECT_TRUE(i == 0 || frames[i] != frames[i - 1]) << "nothing happened in frame " << i;
  }
}

}  // namespace
}  // namespace wallpapers
