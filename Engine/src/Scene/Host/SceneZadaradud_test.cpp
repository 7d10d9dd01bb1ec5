#include "Scene/Host/SceneZadaradud.h"

#include <gmock/gmock.h>

#include <thread>

#include "Platform/Gpu/TestValidation.h"
#include "Scene/Host/TestHost.h"

namespace zadaradud {
namespace {

using testing::PlainWallpaper;
using testing::TestHost;

constexpr std::uint32_t kRed = 0xFF0000, kBlue = 0x0000FF;

int Count(const std::vector<std::string>& lines, const std::string& part) {
  return static_cast<int>(
      std::ranges::count_if(lines, [&](const auto& line) { return line.find(part) != std::string::npos; }));
}

// A change that the render graph is built anew for.
void SwitchParallaxOff(TestHost& test) {
  const auto options = std::make_shared<WeUserOptions>();
  options->mouseParallax = false;
  test.host.setPropertyObject("we_user_options", options);
}

// Until the "main" thread is through with what it was told so far.
bool WaitForMain(TestHost& test) {
  const auto called = std::make_shared<std::atomic<bool>>();
  test.host.setPropertyObject("pointer_input_callback",
                              std::make_shared<HostCallbacks::PointerInput>([called](bool) { *called = true; }));
  return test.waitFor([&] { return called->load(); });
}

TEST(SceneZadaradud, PlaysAWallpaperWhateverComesFirst) {
  for (const int order : {0, 1, 2}) {
    testing::LogCapture log;
    const PlainWallpaper wallpaper;
    TestHost test;
    ASSERT_TRUE(test.host.init());
    std::thread configuring([&] {
      if (order == 1) std::this_thread::sleep_for(std::chrono::milliseconds(50));
      test.host.applyConfig(test.playing(wallpaper.project()));
    });
    if (order == 0) configuring.join();
    test.host.initSurface(test.surface());
    if (order != 0) configuring.join();
    ASSERT_TRUE(test.waitFor([&] { return test.colour() == kRed; }));
    ASSERT_TRUE(test.waitFor([&] { return test.host.surfaceHealth().framesDrawn > 2; }));
    EXPECT_EQ(test.firstFrames, 1);
    test.host.shutdown();
    EXPECT_EQ(Count(log.Take(), "loading scene"), 1) << "order " << order;
  }
}

TEST(SceneZadaradud, AWallpaperThatCannotBeLoadedLeavesTheOldOneRunning) {
  testing::LogCapture log;
  const PlainWallpaper good, broken;
  broken.write("scene.json", "{");
  TestHost test;
  test.play(good.project());
  ASSERT_TRUE(test.waitFor([&] { return test.colour() == kRed; }));
  test.host.applyConfig(test.playing(broken.project()));
  std::vector<std::string> lines;
  ASSERT_TRUE(test.waitFor([&] {
    std::ranges::move(log.Take(), std::back_inserter(lines));
    return Count(lines, "scene not loaded, ") > 0;
  }));
  const auto before = test.host.surfaceHealth().framesDrawn;
  EXPECT_TRUE(test.waitFor([&] { return test.host.surfaceHealth().framesDrawn > before + 2; }));
  EXPECT_EQ(test.colour(), kRed);
}

TEST(SceneZadaradud, LoadsAgainOnlyForWhatTheSceneIsBuiltWith) {
  testing::LogCapture log;
  const PlainWallpaper wallpaper;
  TestHost test;
  test.play(wallpaper.project());
  const auto loads = [&] {
    // The second time it is also through with what the first commands led to.
    EXPECT_TRUE(WaitForMain(test) && WaitForMain(test));
    return Count(log.Take(), "loading scene");
  };
  ASSERT_TRUE(test.waitFor([&] { return test.firstFrames == 1; }));
  EXPECT_EQ(loads(), 1);

  const auto configure = [&](bool refresh) {
    SceneZadaradudConfig config = test.playing(wallpaper.project());
    config.forceShaderRefresh = refresh;
    test.host.applyConfig(config);
  };
  const auto choose = [&](bool colours, float brightness) {
    WeUserOptions options;
    options.colorEnabled = colours;
    options.brightness = brightness;
    test.host.setPropertyObject("we_user_options", std::make_shared<WeUserOptions>(options));
  };
  const auto sample = [&](std::uint32_t count) {
    test.host.setPropertyObject("scene_quality", std::make_shared<SceneQuality>(SceneQuality{.msaa = count}));
  };
  const auto override = [&] { test.host.setPropertyString("project_property_override_json", R"({"a":1})"); };
  const auto reset = [&] { test.host.setPropertyBool("project_property_reset", true); };
  const std::pair<std::function<void()>, int> changes[] = {
      {[&] { configure(false); }, 0},
      {[&] { configure(true); }, 1},
      {[&] { configure(false); }, 1},
      {[&] { configure(false); }, 0},
      {[&] { choose(false, 60); }, 0},
      {[&] { choose(true, 60); }, 1},
      {[&] { choose(true, 70); }, 0},
      {[&] { sample(0); }, 0},
      {[&] { sample(2); }, 1},
      {override, 1},
      {override, 0},
      {reset, 1},
      {reset, 0},
  };
  for (std::size_t i = 0; i < std::size(changes); ++i) {
    changes[i].first();
    EXPECT_EQ(loads(), changes[i].second) << "change " << i;
  }
}

TEST(SceneZadaradud, OfManyChoicesTheNewestIsLoadedNext) {
  testing::LogCapture log;
  const PlainWallpaper wallpaper;
  TestHost test;
  test.play(wallpaper.project());
  ASSERT_TRUE(test.waitFor([&] { return test.firstFrames == 1; }));
  constexpr int kSteps = 200;
  for (int i = 1; i <= kSteps; ++i)
    test.host.setPropertyString("project_property_override_json", R"({"shade":)" + std::to_string(i) + "}");
  EXPECT_TRUE(WaitForMain(test) && WaitForMain(test));
  EXPECT_LT(Count(log.Take(), "loading scene"), kSteps / 2);
}

// Its user chooses the colour.
struct PaintedWallpaper : PlainWallpaper {
  PaintedWallpaper() {
    write("project.json", R"({"type": "scene", "file": "scene.json", "general": {"properties": {
      "paint": {"type": "color", "value": "1 0 0"}}}})");
    writeObjects(R"({"id": 1, "size": "64 36", "image": "models/util/solidlayer.json", "origin": "32 18 0",
      "color": {"value": "1 0 0", "user": "paint"}})");
  }
};

TEST(SceneZadaradud, APreviewWaitsForTheChoicesThatWereSavedBefore) {
  const PaintedWallpaper wallpaper;
  TestHost test;
  test.play(wallpaper.project());
  ASSERT_TRUE(test.waitFor([&] { return test.firstFrames == 1; }));
  for (int round = 1; round <= 10; ++round) {
    const std::string saved = "0 " + std::to_string(round / 20.0) + " 0";
    test.host.setPropertyString("project_property_override_json", R"({"paint": ")" + saved + "\"}");
    if (round % 2 == 0) std::this_thread::sleep_for(std::chrono::milliseconds(3 * round));
    test.host.setPropertyString("project_property_preview_json", R"({"paint": "0 0 1"})");
    ASSERT_TRUE(test.waitFor([&] { return test.firstFrames == 1 + round; }));
    ASSERT_TRUE(test.waitFor([&] { return test.colour() == kBlue; })) << "round " << round;
  }
}

TEST(SceneZadaradud, APreviewIsShownByEachSceneUntilChoicesAreSaved) {
  const PaintedWallpaper wallpaper;
  TestHost test;
  ASSERT_TRUE(test.host.init() && test.host.applyConfig(test.playing(wallpaper.project())));
  test.host.setPropertyString("project_property_preview_json", R"({"paint": "0 0 1"})");
  ASSERT_TRUE(WaitForMain(test) && test.host.initSurface(test.surface()));
  EXPECT_TRUE(test.waitFor([&] { return test.firstFrames == 1 && test.colour() == kBlue; }));

  test.host.setPropertyObject("scene_quality", std::make_shared<SceneQuality>(SceneQuality{.msaa = 2}));
  ASSERT_TRUE(test.waitFor([&] { return test.firstFrames == 2; }));
  EXPECT_TRUE(test.waitFor([&] { return test.colour() == kBlue; }));

  test.host.setPropertyString("project_property_override_json", R"({"paint": "0 1 0"})");
  ASSERT_TRUE(test.waitFor([&] { return test.firstFrames == 3; }));
  EXPECT_TRUE(test.waitFor([&] { return test.colour() == 0x00FF00; }));
}

// The second layer shows the third one, which is drawn after it.
TEST(SceneZadaradud, AWallpaperThatStartsPausedShowsItsWholePicture) {
  const PlainWallpaper wallpaper;
  wallpaper.writePicture("_rt_imageLayerComposite_3_a");
  wallpaper.writeObjects(R"(
    {"id":1,"size":"64 36","image":"models/util/solidlayer.json","origin":"32 18 0","color":"1 0 0"},
    {"id":2,"image":"models/picture.json","origin":"32 18 0"},
    {"id":3,"size":"64 36","image":"models/util/solidlayer.json","color":"0 0 1","visible":false})");
  TestHost test;
  ASSERT_TRUE(test.host.init() && test.host.initSurface(test.surface()));
  SceneZadaradudConfig config = test.playing(wallpaper.project());
  config.paused = true;
  ASSERT_TRUE(test.host.applyConfig(config));
  EXPECT_TRUE(test.waitFor([&] { return test.colour() == kBlue; }));
}

TEST(SceneZadaradud, TheCoverOfASongIsStillThereWhenTheSceneIsLoadedAgain) {
  const PlainWallpaper wallpaper;
  wallpaper.writePicture("$mediaThumbnail");
  wallpaper.writeObjects(R"({"id":1,"image":"models/picture.json","origin":"32 18 0"})");
  TestHost test;
  test.play(wallpaper.project());
  ASSERT_TRUE(test.waitFor([&] { return test.firstFrames == 1; }));
  const std::uint8_t blue[] = {0, 0, 255, 255};
  ASSERT_TRUE(test.host.applySystemMediaArtwork(1, 1, blue, sizeof blue));
  ASSERT_TRUE(test.waitFor([&] { return test.colour() == kBlue; }));
  test.host.setPropertyString("project_property_override_json", R"({"a":1})");
  ASSERT_TRUE(test.waitFor([&] { return test.firstFrames == 2; }));
  EXPECT_TRUE(test.waitFor([&] { return test.colour() == kBlue; }));
}

TEST(SceneZadaradud, ASecondSurfaceIsDrawnToo) {
  const PlainWallpaper wallpaper;
  TestHost test;
  test.play(wallpaper.project());
  ASSERT_TRUE(test.waitFor([&] { return test.colour() == kRed; }));
  test.layer = gpu::makeLayer(test.screen, 32, 18, 1);
  ASSERT_TRUE(test.host.initSurface(make_surface_info(test.layer, 32, 18, 0, 0, 1, false, 77)));
  EXPECT_TRUE(test.waitFor([&] { return test.colour() == kRed; }));
}

TEST(SceneZadaradud, ASceneThatCannotBeDrawnShowsItsPreview) {
  testing::LogCapture log;
  const PlainWallpaper wallpaper;
  wallpaper.write("scene.json", R"({"objects":[{"id":1,"image":"models/a.json","size":"8 8"}]})");
  wallpaper.write("models/a.json", R"({"material":"materials/a.json"})");
  // The layer's picture is itself, so nothing can ever be there to draw.
  wallpaper.write("materials/a.json",
                  R"({"passes":[{"shader":"genericimage2","textures":["_rt_imageLayerComposite_9"]}]})");
  ASSERT_EQ(std::system(("convert -size 64x36 xc:blue " + (wallpaper.path() / "preview.png").string()).c_str()), 0);
  TestHost test;
  test.play(wallpaper.project());
  ASSERT_TRUE(test.waitFor([&] { return test.firstFrames == 1; }));
  EXPECT_TRUE(test.waitFor([&] { return test.colour() == kBlue; }));
  EXPECT_EQ(test.host.sceneBackendSelection().failureStage, SceneFailureStage::Unsupported);
  EXPECT_NE(test.host.sceneBackendSelection().reason, "");
  EXPECT_EQ(test.failures, 0);
}

TEST(SceneZadaradud, SurfacesMayChangeAgainAndAgain) {
  const PlainWallpaper wallpaper;
  TestHost test;
  test.play(wallpaper.project());
  for (int i = 0; i < 200; ++i) {
    ASSERT_TRUE(test.host.beginSurfaceReconfigure());
    const auto width = static_cast<std::uint16_t>(16 + i % 50);
    test.layer->setDrawableSize({double(width), 9});
    test.host.finishSurfaceReconfigure(make_surface_info(test.layer, width, 9, 0, 0, 1, false, 77));
  }
  EXPECT_TRUE(test.waitFor([&] { return test.colour() == kRed; }));
  test.host.shutdown();
  EXPECT_FALSE(test.host.beginSurfaceReconfigure());
}

TEST(SceneZadaradud, APausedWallpaperShowsOnANewSurface) {
  const PlainWallpaper wallpaper;
  TestHost test;
  test.play(wallpaper.project());
  ASSERT_TRUE(test.waitFor([&] { return test.colour() == kRed; }));
  test.host.setPaused(true);
  ASSERT_TRUE(WaitForMain(test));
  ASSERT_TRUE(test.host.beginSurfaceReconfigure());
  test.layer = gpu::makeLayer(test.screen, 32, 18, 1);
  ASSERT_TRUE(test.host.finishSurfaceReconfigure(test.surface()));
  EXPECT_TRUE(test.waitFor([&] { return test.colour() == kRed; }));
}

TEST(SceneZadaradud, AnOptionMayChangeWhileTheSurfaceIsAway) {
  const PlainWallpaper wallpaper;
  TestHost test;
  test.play(wallpaper.project());
  ASSERT_TRUE(test.waitFor([&] { return test.firstFrames == 1; }));
  ASSERT_TRUE(test.host.beginSurfaceReconfigure());
  SwitchParallaxOff(test);
  ASSERT_TRUE(WaitForMain(test));
  ASSERT_TRUE(test.host.finishSurfaceReconfigure(test.surface()));
  ASSERT_TRUE(WaitForMain(test));
  EXPECT_EQ(test.failures, 0);
}

TEST(SceneZadaradud, AFrameThatFailsIsReportedAndANewSurfaceOrGraphGivesTheSceneAnotherChance) {
  const auto exchangeSurface = [](TestHost& test) {
    ASSERT_TRUE(test.host.beginSurfaceReconfigure());
    ASSERT_TRUE(test.host.finishSurfaceReconfigure(test.surface()));
  };
  for (void (*const anotherChance)(TestHost&) : {+exchangeSurface, SwitchParallaxOff}) {
    testing::LogCapture log;
    const PlainWallpaper wallpaper;
    TestHost test;
    test.play(wallpaper.project());
    ASSERT_TRUE(test.waitFor([&] { return test.colour() == kRed; }));
    gpu::failNext(gpu::Fail::CommandBuffer, 0);
    ASSERT_TRUE(test.waitFor([&] { return test.failures == 1; }));
    EXPECT_EQ(test.host.sceneBackendSelection().failureStage, SceneFailureStage::Frame);
    EXPECT_EQ(test.host.surfaceHealth().state, 1u);

    const auto before = test.host.surfaceHealth();
    anotherChance(test);
    EXPECT_TRUE(test.waitFor([&] {
      const auto now = test.host.surfaceHealth();
      return now.framesPresented > before.framesPresented && now.framesDrawn > before.framesDrawn + 2;
    }));
    EXPECT_EQ(test.host.sceneBackendSelection().failureStage, SceneFailureStage::None);
    EXPECT_EQ(test.firstFrames, 1);
    EXPECT_EQ(test.failures, 1);
  }
}

TEST(SceneZadaradud, AWallpaperMayStartAgainAfterItsEnd) {
  const PlainWallpaper wallpaper;
  TestHost test;
  for (int life = 1; life <= 3; ++life) {
    test.play(wallpaper.project());
    ASSERT_TRUE(test.waitFor([&] { return test.firstFrames == life; }));
    test.host.shutdown();
  }
}

TEST(SceneZadaradud, AWallpaperThatEndedWhileItWasLoadedMayStartAgain) {
  testing::LogCapture log;
  const PaintedWallpaper wallpaper;
  TestHost test;
  for (int life = 1; life <= 3; ++life) {
    test.play(wallpaper.project());
    ASSERT_TRUE(test.waitFor([&] { return Count(log.Take(), "loading scene") > 0; }));
    test.host.setPropertyString("project_property_preview_json", R"({"paint": "0 1 0"})");
    test.host.shutdown();
  }
  test.play(wallpaper.project());
  ASSERT_TRUE(test.waitFor([&] { return test.colour() == kRed; }));
  test.host.setPropertyString("project_property_preview_json", R"({"paint": "0 0 1"})");
  EXPECT_TRUE(test.waitFor([&] { return test.colour() == kBlue; }));
}

TEST(SceneZadaradud, WallpapersRunSideBySide) {
  const PlainWallpaper red("1 0 0"), blue("0 0 1");
  TestHost first(71), second(72);
  first.play(red.project());
  second.play(blue.project());
  EXPECT_TRUE(first.waitFor([&] { return first.colour() == kRed && second.colour() == kBlue; }));
}

TEST(SceneZadaradud, SettersSayWhetherAnybodyListens) {
  TestHost test;
  EXPECT_FALSE(test.host.applyConfig(test.playing("/nowhere")));
  EXPECT_FALSE(test.host.setPropertyFloat("volume", 1));
  ASSERT_TRUE(test.host.init());
  EXPECT_TRUE(test.host.setPropertyFloat("volume", 1));
  test.host.shutdown();
  EXPECT_FALSE(test.host.setPaused(true));
}

}  // namespace
}  // namespace zadaradud
