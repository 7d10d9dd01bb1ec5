// Clips in whole wallpapers, frame by frame.
#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <thread>

#include "Api/TestPlaying.h"
#include "Media/TestClips.h"
#include "Platform/Dispatch/MainQueue.h"
#include "Platform/Gpu/TestValidation.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/VideoTextures.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/MetalRender/Textures/VideoPlaneSampling.h"
#include "Scene/Parse/Shaders/VideoPlaneVariants.h"
#include "Scene/Scene.h"
#include "Scripting/Engine/TestPatience.h"
#include "Tests/Puppets/Stage.h"
#include "Tests/Renderer/SteppedPlayer.h"
#include "Tests/Renderer/WallpaperFolder.h"
#include "Utils/RendererCounters.h"
#include "Utils/Testing.h"

namespace wallpapers {
namespace {

using namespace zadaradud;
using namespace zadaradud::testing;
using namespace std::chrono_literals;
using enum RendererCounters::Index;

constexpr int kPictures = 20;  // two seconds
constexpr char kLayer[] = "Layer 1";

// What the system says of how the threads that decode have run.
std::string WorkOfDecoders() {
  std::string work;
  for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
    if (!ReadFile(thread.path() / "comm").starts_with("video ")) continue;
    const std::string status = ReadFile(thread.path() / "status");
    work += status.substr(std::min(status.find("voluntary_ctxt_switches"), status.size()));
  }
  return work;
}

class Clips : public ::testing::Test {
 protected:
  Clips() { RendererCounters::s_enabled = true; }
  ~Clips() override {
    player_.reset();
    ShutdownSceneMetalVariants();
    metal::SetMetalVideoPlaneSamplingEnabled(false);
    RendererCounters::s_enabled = false;
  }

  Json& AddClip(const std::string& how = NumberedPictures(kPictures) + kH264 + "-g 8") {
    std::filesystem::create_directories(folder_.path() + "/materials");
    Ffmpeg(how + " " + folder_.path() + "/materials/clip.mp4");
    return folder_.addPicture("clip", 64, 64);
  }

  void Start(SteppedShow show = {.width = 64, .height = 64}) {
    if (show.project.empty()) show.project = folder_.project();
    player_.emplace(show);
    player_->renderer().SetCounters(&counters_);
  }

  // Draws while no time passes, and decoders and compilers catch up.
  template <class Condition>
  bool DrawUntil(Condition holds) {
    for (const auto end = std::chrono::steady_clock::now() + Patience(); std::chrono::steady_clock::now() < end;) {
      RequestSceneMetalVariants(player_->scene(), metal::MetalVideoPlaneSamplingEnabled(), "");
      if (!player_->draw()) return false;
      if (holds()) return true;
      std::this_thread::sleep_for(1ms);
    }
    return false;
  }

  int Number(int x = 32) const {
    return std::lround(static_cast<int>(player_->shown()[4 * (32 * 64 + x)]) * 219 / 255.0 / 4);
  }
  bool Shows(int number) {
    return DrawUntil([&] { return Number() == number; });
  }
  bool QueueIsFull() const { return Count(videoFramesQueued) == Count(videoLastFrameNumber) + 8; }
  void Pass(int thirtieths) {
    while (thirtieths--) player_->tick();
  }
  VideoTextures& Clocks() { return *player_->scene().runtime->videos; }
  std::uint64_t Count(RendererCounters::Index index) const { return counters_.Get(index); }

  LogCapture log_;
  PatientScripts patient_;
  WallpaperFolder folder_{64, 64};
  RendererCounters counters_;
  std::optional<SteppedPlayer> player_;
};

TEST_F(Clips, ShowsTheWantedPictureWhileTimeRunsLoopsJumpsAndDoubles) {
  AddClip();
  Start();
  Pass(1);
  for (int picture = 0; picture < 2 * kPictures + 3; ++picture, Pass(3))
    ASSERT_TRUE(Shows(picture % kPictures)) << picture;
  EXPECT_EQ(Count(videoSourceRestarts), 0u);

  for (const int picture : {2, 19, 9}) {
    Clocks().SetNodeVideoTextureCurrentTime(kLayer, picture / 10.0 + 0.05);
    ASSERT_TRUE(Shows(picture)) << picture;
  }
  Clocks().SetNodeVideoTextureRate(kLayer, 2);
  for (int picture = 9; picture < kPictures + 5; picture += 2, Pass(3))
    ASSERT_TRUE(Shows(picture % kPictures)) << picture;
}

TEST_F(Clips, GoesOnThroughANewGraphWithoutBeingOpenedAgain) {
  AddClip()["effects"] = Json::array({{{"id", 9}, {"file", folder_.effectOf("blur")}}});
  Start();
  Pass(1);
  for (int picture = 0; picture < kPictures + 5; ++picture, Pass(3)) ASSERT_TRUE(Shows(picture % kPictures)) << picture;
  ASSERT_TRUE(Shows(5));
  log_.Take();
  player_->rebuild();
  ASSERT_TRUE(player_->draw());
  EXPECT_EQ(Number(), 5);
  Pass(3);
  EXPECT_TRUE(Shows(6));
  EXPECT_EQ(Count(videoSourceRestarts), 0u);
  EXPECT_EQ(log_.Take(), std::vector<std::string>());
}

TEST_F(Clips, AScriptPausesSeeksAndHearsOnceOfTheEnd) {
  AddClip()["alpha"] = {{"value", 1}, {"script", R"(
    let frame = 0;
    export function update(alpha) {
      const video = thisLayer.getVideoTexture();
      if (++frame === 71) video.pause();
      if (frame === 80) video.setCurrentTime(video.duration - 0.45);
      if (frame === 90) {
        video.loop = false;
        video.addEndedCallback(() => { video.rate += 1; });
        video.play();
      }
      return alpha;
    })"}};
  Start();
  Pass(79);
  EXPECT_TRUE(Shows(3));
  Pass(10);
  EXPECT_TRUE(Shows(15));
  Pass(60);
  EXPECT_TRUE(DrawUntil([&] { return Number() == kPictures - 1 && QueueIsFull(); }));
  EXPECT_TRUE(player_->draw() && Number() == kPictures - 1);
  EXPECT_FALSE(Clocks().NodeVideoTextureIsPlaying(kLayer));
  EXPECT_EQ(Clocks().NodeVideoTextureRate(kLayer), 2);
}

TEST_F(Clips, OfTwoInOneLayerTheFirstSlotsTellsItsLength) {
  Json& layer = AddClip();
  Ffmpeg(NumberedPictures(kPictures / 2) + kH264 + folder_.path() + "/materials/another.mp4");
  layer["image"] = folder_.model(folder_.material("mix", "normal", {"clip", "another"}), 64, 64);
  Start();
  ASSERT_TRUE(DrawUntil([&] { return Clocks().NodeVideoTextureDuration(kLayer) > 0; }));
  EXPECT_NEAR(Clocks().NodeVideoTextureDuration(kLayer), 2, 0.01);
}

TEST_F(Clips, WhilePausedNothingIsDecodedOrDrawn) {
  AddClip();
  Start();
  Clocks().PauseNodeVideoTexture(kLayer);
  ASSERT_TRUE(DrawUntil([&] { return QueueIsFull() && !player_->presented(); }));
  for (int frame = 0; frame < 30; ++frame) player_->frame();
  EXPECT_EQ(std::tuple(Count(videoFramesQueued), Count(videoTextureUpdates), player_->presented()),
            std::tuple(9u, 1u, false));
  EXPECT_EQ(player_->renderer().ShaderUpdateDemandReasons(), 0u);
}

TEST_F(Clips, WhileHiddenNothingIsDecodedOrDrawnAndItComesBackWhereItsClockIs) {
  AddClip();
  Start();
  ASSERT_TRUE(DrawUntil([&] { return QueueIsFull() && !player_->presented(); }));
  player_->scene().runtime->layers->SetNodeVisible(kLayer, false);
  Pass(1);
  ASSERT_TRUE(player_->draw() && player_->presented());
  const auto work = [&] { return std::pair(Count(videoFramesQueued), Count(videoTextureUpdates)); };
  const auto before = work();
  for (int frame = 0; frame < 33; ++frame) {
    player_->frame();
    ASSERT_FALSE(player_->presented());
  }
  EXPECT_EQ(work(), before);
  player_->scene().runtime->layers->SetNodeVisible(kLayer, true);
  EXPECT_TRUE(Shows(11));
}

TEST_F(Clips, AWallpaperThatItsHostPausesLetsItsDecoderSleep) {
  AddClip();
  const Playing playing(folder_.project(), true);
  const auto pumpUntil = [](const auto& holds) { return dispatch::mainQueue().pumpUntil(holds, Patience()); };
  const auto moves = [&] {
    ASSERT_TRUE(pumpUntil([&] { return playing.green(32, 18) >= 0; }));
    const int before = playing.green(32, 18);
    ASSERT_TRUE(pumpUntil([&] { return playing.green(32, 18) != before; }));
  };
  moves();
  tev_scene_zadaradud_set_paused(playing.scene, true);
  EXPECT_TRUE(pumpUntil([] {
    const std::string before = WorkOfDecoders();
    std::this_thread::sleep_for(500ms);
    return !before.empty() && WorkOfDecoders() == before;
  }));
  tev_scene_zadaradud_set_paused(playing.scene, false);
  moves();
}

TEST_F(Clips, FromItsPlanesItLooksTheSameAndIsNotConverted) {
  const ClipFolder upright;
  const std::string path = upright.Make("clip.mp4", TestPictures(1) + kH264 + "-colorspace bt709");
  Json& layer = AddClip(Turned(path, 90));
  layer["alpha"] = keyframes({1}, {0}, 40, 41);
  Start();
  ASSERT_TRUE(player_->draw());
  EXPECT_EQ(player_->renderer().VideoPath(), 3);
  const SteppedPlayer::Pixels converted = player_->shown();

  metal::SetMetalVideoPlaneSamplingEnabled(true);
  ASSERT_TRUE(DrawUntil([&] { return player_->renderer().VideoPath() == 2 && QueueIsFull(); }));
  EXPECT_TRUE(std::ranges::equal(converted, player_->shown(), [](std::byte a, std::byte b) {
    return std::abs(static_cast<int>(a) - static_cast<int>(b)) <= 1;
  }));
  Pass(5);
  ASSERT_TRUE(DrawUntil([&] { return Count(videoLastFrameNumber) == 5; }));
  EXPECT_NE(player_->shown(), converted);
  EXPECT_EQ(Count(videoComputeConversions), 1u);

  // The layer fades while its picture stands: a kept pass must notice the uniforms of the other program.
  Clocks().PauseNodeVideoTexture(kLayer);
  ASSERT_TRUE(DrawUntil([&] { return !player_->presented(); }));
  Pass(40);
  EXPECT_TRUE(player_->draw() && player_->presented());

  metal::SetMetalVideoPlaneSamplingEnabled(false);
  ASSERT_TRUE(player_->draw());
  EXPECT_EQ(std::pair(player_->renderer().VideoPath(), Count(videoComputeConversions)),
            std::pair(std::uint8_t{3}, 2ul));
}

TEST_F(Clips, PuppetsAndParticlesShowClipsAndSteerThemAlsoWithSeveralSamples) {
  puppets::Stage stage;
  Ffmpeg(NumberedPictures(kPictures) + kH264 + stage.Path("materials/clip.mp4"));
  stage.WriteMaterial("skin", {{"shader", "genericimage2"}, {"textures", {"clip"}}});
  stage.WriteModel("doll", {{"meshes", {puppets::Rectangles({{-20, -20, 20, 20, 0}}, "skin")}},
                            {"bones", Json::array({Json::object()})}});
  stage.AddPuppet("doll");
  stage.WriteMaterial("spark", {{"shader", "genericparticle"}, {"textures", {"clip"}}});
  stage.Write("sparks.json", R"({"material": "materials/spark.json", "maxcount": 1, "renderer": [{"name": "sprite"}],
    "emitter": [{"name": "boxrandom", "rate": 0, "instantaneous": 1, "distancemax": "0 0 0"}],
    "initializer": [{"name": "lifetimerandom", "min": 99, "max": 99}, {"name": "sizerandom", "min": 40, "max": 40}]})");
  stage.Add({{"name", "sparks"}, {"particle", "sparks.json"}, {"origin", "20 48 0"}});
  stage.Write("scene.json", stage.document.dump());
  stage.Write("project.json", stage.project.dump());

  metal::SetMetalVideoPlaneSamplingEnabled(true);
  Start({.project = stage.Path("project.json"), .width = 64, .height = 64, .quality = {.msaa = 4}});
  Pass(1);
  for (const auto& [layer, picture] : {std::pair{"doll", 15}, {"sparks", 7}}) {
    ASSERT_TRUE(Clocks().SetNodeVideoTextureCurrentTime(layer, picture / 10.0 + 0.05)) << layer;
    const auto readsPlanes = [&] {
      return player_->renderer().VideoPath() == 2 || player_->renderer().VideoPath() == 4;
    };
    EXPECT_TRUE(
        DrawUntil([&, wanted = picture] { return readsPlanes() && Number() == wanted && Number(10) == wanted; }));
  }
}

TEST_F(Clips, AClipThatBreaksStopsTheFramesWithItsReason) {
  AddClip(TestPictures(4, "320x240") + kH264 + "-qp 1");
  Start();
  std::filesystem::resize_file(folder_.path() + "/materials/clip.mp4", 0);
  EXPECT_FALSE(DrawUntil([&] {
    Pass(1);
    return false;
  }));
  EXPECT_TRUE(player_->renderer().lastError().starts_with("failed to read a video sample: truncated"))
      << player_->renderer().lastError();
}

TEST_F(Clips, OneOfTheUsersThatDoesNotPlayLeavesTheLayerItsOwn) {
  AddClip()["instance"] = {{"usertextures", {"chosen"}}};
  const ClipFolder users;
  for (const std::string& path : {users.Make("old.mp4", TestPictures(3) + "-c:v mpeg4"),
                                  users.Make("444.mp4", TestPictures(3) + kH264 + "-pix_fmt yuv444p")}) {
    folder_.properties["chosen"] = {{"value", path}};
    ASSERT_NO_THROW(Start()) << path;
    Pass(1);
    EXPECT_TRUE(Shows(0)) << path;
  }
}

TEST_F(Clips, TheJelliesSwim) {
  metal::SetMetalVideoPlaneSamplingEnabled(true);
  Start({.project = ZORVANE_ROOT "/Examples/moon-jellies/project.json", .width = 160, .height = 90});
  ASSERT_TRUE(DrawUntil([&] { return player_->renderer().VideoPath() == 2 && QueueIsFull(); }));
  // The pink heart of the largest, in blue water.
  const auto red = [&](int x, int y) { return static_cast<int>(player_->shown()[4 * (y * 160 + x) + 2]); };
  int heart = 0;
  for (int i = 0; i < 64; ++i) heart = std::max(heart, red(97 + i % 8, 21 + i / 8));
  EXPECT_GT(heart, 90);
  EXPECT_LT(red(10, 80), 20);
  Pass(3);
  EXPECT_TRUE(DrawUntil([&] { return Count(videoLastFrameNumber) == 4; }));
}

}  // namespace
}  // namespace wallpapers
