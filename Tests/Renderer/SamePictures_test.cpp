// No shortcut may change a picture: wallpapers are played with and without them, and every frame is compared.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <functional>
#include <map>
#include <thread>

#include "Audio/TestTones.h"
#include "Platform/Gpu/Debug.h"
#include "Runtime/Events/AudioResponse.h"
#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/VideoTextures.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/MetalRender/Draws/GeometryUpload.h"
#include "Scene/MetalRender/Surface/DisplayFraming.h"
#include "Scene/RenderCommon/SceneToRenderGraph.h"
#include "Scene/RenderGraph/SceneOptimization.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scripting/Engine/TestPatience.h"
#include "Tests/Renderer/RandomWallpaper.h"
#include "Tests/Renderer/SteppedPlayer.h"
#include "Tests/Renderer/TestMovers.h"
#include "Tests/Renderer/TestWallClock.h"
#include "Utils/RendererCounters.h"
#include "Utils/Testing.h"

namespace wallpapers {
namespace {

using namespace zadaradud;
using metal::FrameWork;
using metal::RendererSwitches;

constexpr int kFrames = 30;
constexpr time_t kEvening = 1'800'039'300;

struct Way {
  std::string name;
  RendererSwitches switches;
  bool optimizing = true;
  bool others = true;  // merged passes, partial uploads, and scripts that are not run without need
};

const Way kAll{"all shortcuts"};
const Way kNone{"no shortcut",
                {.storeElision = false,
                 .videoReuse = false,
                 .audioReuse = false,
                 .overwriteLoadElision = false,
                 .skipNoopDraws = false,
                 .hiddenLayerWork = false,
                 .targetSharing = false,
                 .copyTrades = false},
                false,
                false};
const Way kAllButOne[] = {{"no scene optimisation", {}, false},
                          {"no store elision", {.storeElision = false}},
                          {"no video reuse", {.videoReuse = false}},
                          {"no audio reuse", {.audioReuse = false}},
                          {"no load elision", {.overwriteLoadElision = false}},
                          {"no skipped draws", {.skipNoopDraws = false}},
                          {"all hidden work", {.hiddenLayerWork = false}},
                          {"no sharing", {.targetSharing = false}},
                          {"no copy trades", {.copyTrades = false}},
                          {"feedback copies", {.feedbackCopies = true}}};

// What happens to a wallpaper before a frame, beside the passing of time.
using Events = std::function<void(SteppedPlayer&, int frame)>;

struct Film {
  std::vector<SteppedPlayer::Pixels> frames;
  std::map<std::string, std::uint64_t> counts;
};

void setSwitchesOfProcess(const Way& way) {
  render::SetSceneOptimizationEnabled(way.optimizing);
  SetScenePassMergeForTests(way.others);
  metal::SetDynamicUploadDeltaForTests(way.others);
  ScriptEngine::SetIdleEvaluationSkipForTests(way.others);
}

// `shoot` makes each frame, in place of the player's own way.
Film play(SteppedShow show, const Way& way, const Events& events, const Events& shoot = {}) {
  setSwitchesOfProcess(way);
  render::ResetSceneOptimizationTotalsForTesting();
  show.switches = way.switches;
  pretendedTime = kEvening;
  SteppedPlayer player(show);
  Film film;
  film.counts["textures"] = player.renderer().TargetTextureCount();
  for (int frame = 0; frame < kFrames; ++frame) {
    pretendedTime += 7;  // so that clocks have something to show
    if (events) events(player, frame);
    if (shoot) shoot(player, frame);
    film.frames.push_back(shoot ? player.shown() : player.frame());
    const FrameWork& work = player.renderer().LastFrameWork();
    const std::pair<const char*, std::uint64_t> counts[] = {{"blits", work.blits},
                                                            {"feedback swaps", work.feedbackSwaps},
                                                            {"pooled trades", work.pooledTrades},
                                                            {"draws", work.draws},
                                                            {"copy trades", work.copyTrades},
                                                            {"settlings", work.settlings},
                                                            {"no-op draws", work.noopDraws},
                                                            {"unseen passes", work.unseenPasses},
                                                            {"loads", work.overwrittenLoads},
                                                            {"unchanged frames", !player.presented()}};
    for (const auto& [name, count] : counts) film.counts[name] += count;
  }
  film.counts["kept passes"] = render::CurrentSceneOptimizationTotals().skippedPasses;
  film.counts["elided copies"] = render::CurrentSceneOptimizationTotals().elidedCopies;
  return film;
}

::testing::AssertionResult same(const Film& film, const Film& plain) {
  for (std::size_t i = 0; i < plain.frames.size(); ++i)
    if (film.frames[i] != plain.frames[i]) return ::testing::AssertionFailure() << "frame " << i << " differs";
  return ::testing::AssertionSuccess();
}

// Layers are hidden and shown again, and buffers cleared, as scripts would.
Events scriptOf(const RandomWallpaper& wallpaper, unsigned seed) {
  return [layers = unsigned(wallpaper.layers()), seed](SteppedPlayer& player, int frame) {
    std::mt19937 random(seed * 100 + unsigned(frame));
    Scene& scene = player.scene();
    if (random() % 5 == 0) {
      const std::string layer = "Layer " + std::to_string(1 + random() % layers);
      scene.runtime->layers->SetNodeVisible(layer, random() % 3 == 0);
    }
    if (random() % 15 != 0) return;
    for (const auto& [name, target] : std::map(scene.renderTargets.begin(), scene.renderTargets.end()))
      if (name.ends_with("_named") && random() % 2 == 0) scene.effectClears.push_back({name, {0.9f, 0.5f, 0, 1}});
  };
}

// A resize, rebuilds, and the switch turned twice; `turns` is false for the film to compare with.
Events upheavals(const Events& others, bool turns) {
  return [=](SteppedPlayer& player, int frame) {
    if (others) others(player, frame);
    if (frame == 4) player.resize(40, 36);
    if (frame == 9 || frame == 24) player.rebuild();
    if (turns && (frame == 14 || frame == 19)) render::SetSceneOptimizationEnabled(frame == 19);
  };
}

class SamePictures : public ::testing::Test {
 protected:
  SamePictures() { gpu::paintDontCare(true); }
  ~SamePictures() override {
    gpu::paintDontCare(false);
    pretendedTime = 0;
    metal::SetMetalSceneDisplayFramingEnabled(false);
    RendererCounters::s_enabled = false;
    setSwitchesOfProcess(kAll);
  }

  static SteppedShow showOf(const RandomWallpaper& wallpaper, unsigned seed) {
    return {
        wallpaper.project(), RandomWallpaper::kWidth, RandomWallpaper::kHeight, {}, {.msaa = seed % 5 == 0 ? 4u : 0u}};
  }

  zadaradud::testing::LogCapture quiet_;
  const zadaradud::testing::PatientScripts patient_;
};

// --gtest_random_seed=N tries other wallpapers.
unsigned firstSeed() { return 1 + 1000 * unsigned(GTEST_FLAG_GET(random_seed)); }

TEST_F(SamePictures, OfRandomWallpapersWhileEveryShortcutIsTaken) {
  std::map<std::string, std::uint64_t> with, without;
  for (unsigned seed = firstSeed(); seed < firstSeed() + 24; ++seed) {
    const RandomWallpaper wallpaper(seed);
    const SteppedShow show = showOf(wallpaper, seed);
    const Events events = scriptOf(wallpaper, seed);
    const Film plain = play(show, kNone, events), quick = play(show, kAll, events);
    EXPECT_TRUE(same(quick, plain)) << "seed " << seed;
    for (const auto& [name, count] : quick.counts) with[name] += count;
    for (const auto& [name, count] : plain.counts) without[name] += count;
  }
  for (const auto& [name, count] : with) {
    std::printf("%s: %ju, without shortcuts %ju\n", name.c_str(), std::uintmax_t{count}, std::uintmax_t{without[name]});
    if (name == "blits" || name == "draws" || name == "textures") {
      EXPECT_LT(count, without[name]) << name;
    } else if (name == "settlings") {  // rare: most buffers begin with nothing, and need no picture back
      EXPECT_EQ(without[name], 0u);
    } else {
      EXPECT_GT(count, 0u) << name;
      EXPECT_EQ(without[name], 0u) << name;
    }
  }
}

TEST_F(SamePictures, OfRandomWallpapersWithEachSwitchOff) {
  for (unsigned seed = firstSeed() + 24; seed < firstSeed() + 28; ++seed) {
    const RandomWallpaper wallpaper(seed);
    const SteppedShow show = showOf(wallpaper, seed);
    const Events events = scriptOf(wallpaper, seed);
    const Film quick = play(show, kAll, events);
    for (const Way& way : kAllButOne)
      EXPECT_TRUE(same(play(show, way, events), quick)) << "seed " << seed << ", " << way.name;
  }
}

TEST_F(SamePictures, OfRandomWallpapersAcrossAResizeRebuildsAndTheSwitch) {
  for (unsigned seed = firstSeed() + 28; seed < firstSeed() + 40; ++seed) {
    const RandomWallpaper wallpaper(seed);
    const SteppedShow show = showOf(wallpaper, seed);
    const Events events = scriptOf(wallpaper, seed);
    EXPECT_TRUE(same(play(show, kAll, upheavals(events, true)), play(show, kNone, upheavals(events, false))))
        << "seed " << seed;
  }
}

// Its lamps take some frames to glow fully, and would begin again with a buffer that was lost.
TEST_F(SamePictures, OfAFeedbackBufferThatOutlivesARebuildAndTheSwitch) {
  const SteppedShow show{ZORVANE_ROOT "/Examples/afterglow/project.json", 80, 45};
  const Film undisturbed = play(show, kNone, {});
  ASSERT_NE(undisturbed.frames[0], undisturbed.frames[2]);
  const Film film = play(show, kAll, [](SteppedPlayer& player, int frame) {
    if (frame % 3 == 2) player.rebuild();
    if (frame % 3 == 1) render::SetSceneOptimizationEnabled(frame % 2 == 0);
  });
  EXPECT_TRUE(same(film, undisturbed));
  EXPECT_GT(film.counts.at("copy trades") + film.counts.at("feedback swaps"), 0u);
}

// Each frame is tried with the first encoder refused, then the second, and so on, until it gets through.
TEST_F(SamePictures, AfterTheGpuRefusedAnyEncoder) {
  std::map<std::string, int> trading;
  for (unsigned seed = firstSeed(); seed < firstSeed() + 10; ++seed) {
    const RandomWallpaper wallpaper(seed);
    const SteppedShow show = showOf(wallpaper, seed);
    const Events events = scriptOf(wallpaper, seed);
    Film film = play(show, kAll, events);
    for (const char* kind : {"feedback swaps", "pooled trades", "copy trades"}) trading[kind] += film.counts[kind] != 0;

    SteppedPlayer player(show);
    for (int frame = 0; frame < 10; ++frame) {
      events(player, frame);
      player.tick();
      // The one after the composition is the poster's, by which the picture is seen here.
      bool composing = false;
      for (unsigned encoder = 0; !composing; ++encoder) {
        gpu::failNext(gpu::Fail::Encoder, encoder);
        if (player.draw()) break;  // nothing to encode
        composing = player.renderer().lastError() == "the frame could not be composed onto the surface";
        gpu::failNext(gpu::Fail::Encoder, ~0u - 1);
        if (composing) {
          ASSERT_TRUE(player.draw()) << player.renderer().lastError();
        }
      }
      gpu::failNext(gpu::Fail::Encoder, ~0u - 1);
      ASSERT_EQ(player.shown(), film.frames[frame]) << "seed " << seed << ", frame " << frame;
    }
  }
  for (const auto& [kind, wallpapers] : trading) EXPECT_GT(wallpapers, 0) << kind;
}

// The clip has ten pictures a second. A frame is drawn again until the decoder has brought the one that is due.
Film playClip(const SteppedShow& show, const Way& way) {
  RendererCounters::s_enabled = true;
  RendererCounters counters;
  return play(show, way, {}, [&](SteppedPlayer& player, int frame) {
    player.renderer().SetCounters(&counters);
    player.tick();
    const std::uint64_t due = 1 + (frame + 1) / 3;
    const auto end = std::chrono::steady_clock::now() + zadaradud::testing::Patience();
    while (player.draw() && counters.Get(RendererCounters::videoLastFrameNumber) < due &&
           std::chrono::steady_clock::now() < end)
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
    if (counters.Get(RendererCounters::videoLastFrameNumber) != due)
      throw std::runtime_error("the clip is not on time");
  });
}

// Another tone in every third frame, with a rest among them. A film in which one faded too soon is made again.
Film playTones(const SteppedShow& show, const Way& way) {
  for (int take = 0; take < 50; ++take) {
    bool allHeard = true;
    const Film film = play(show, way, {}, [&](SteppedPlayer& player, int frame) {
      AudioResponse& sound = *player.scene().runtime->audio;
      sound.SetAudioResponseEnabled(true);
      const auto bands = zadaradud::testing::HandInTone(frame / 3 % 5 * 20);
      player.tick();
      allHeard &= sound.CurrentAudioSpectrumSnapshot().bands64.left == bands;
      if (!player.draw()) throw std::runtime_error(player.renderer().lastError());
    });
    if (allHeard) return film;
  }
  throw std::runtime_error("the scene does not hear the tones");
}

class SamePicturesOfMover : public SamePictures, public ::testing::WithParamInterface<Mover> {};

TEST_P(SamePicturesOfMover, WhichDoesNotFreeze) {
  const Mover& mover = GetParam();
  puppets::Stage stage;
  WriteFilesOf(mover, stage);
  for (const bool effects : {false, true}) {
    if (effects && !mover.names("image") && !mover.names("text")) continue;
    SCOPED_TRACE(effects ? "through effects" : "drawn directly");
    const SteppedShow show{WriteSceneOf(mover, stage, effects), puppets::kWidth, puppets::kHeight};
    const auto film = [&](const Way& way) {
      if (mover.follows == Mover::kClip) return playClip(show, way);
      return mover.follows == Mover::kSound ? playTones(show, way) : play(show, way, {});
    };
    const Film plain = film(kNone), quick = film(kAll);
    EXPECT_TRUE(same(quick, plain));
    for (int frame = 6; frame < kFrames; frame += 6) {
      const auto unmoved = std::count(&plain.frames[frame], &plain.frames[frame + 5] + 1, plain.frames[frame - 1]);
      EXPECT_LT(unmoved, 6) << "nothing moves from frame " << frame;
    }
    EXPECT_LT(quick.counts.at("draws"), plain.counts.at("draws"));
  }
  for (const std::string& line : quiet_.Take()) EXPECT_EQ(line[0], '0') << line;
}

INSTANTIATE_TEST_SUITE_P(Each, SamePicturesOfMover, ::testing::ValuesIn(kMovers), ::testing::PrintToStringParamName());

class SamePicturesOfExample : public SamePictures, public ::testing::WithParamInterface<std::string> {};

// Which picture of a playing clip a frame gets depends on the decoder's thread.
void pauseClips(Scene& scene, const SceneNode& node) {
  if (scene.runtime) scene.runtime->videos->PauseNodeVideoTexture(node.name);
  for (const auto& child : node.Children()) pauseClips(scene, *child);
}

TEST_P(SamePicturesOfExample, WithAndWithoutShortcuts) {
  const SteppedShow show{ZORVANE_ROOT "/Examples/" + GetParam() + "/project.json", 96, 54};
  // Scenes are drawn at their own size, which tests have no time for.
  const auto small = [](SteppedPlayer& player, int frame) {
    if (frame != 0) return;
    player.scene().renderScale = 0.25;
    pauseClips(player.scene(), *player.scene().sceneGraph);
    player.rebuild();
  };
  EXPECT_TRUE(same(play(show, kAll, upheavals(small, true)), play(show, kNone, upheavals(small, false))));
}

// On a screen of another shape only what shows is drawn. Compose layers, puppets, particles and texts all have to
// follow that part, also when it moves and is turned round; whatever reads the scene's own picture gets the whole of
// it. Answers whether a part was enough.
bool expectSameWhereItShows(const SteppedShow& show, const Events& events) {
  bool part = false;
  Film films[2];
  for (const bool framed : {false, true}) {
    metal::SetMetalSceneDisplayFramingEnabled(framed);
    films[framed] = play(show, framed ? kAll : kNone, [&](SteppedPlayer& player, int frame) {
      if (frame == 0) {
        player.scene().resolution = SceneResolution::Screen;
        pauseClips(player.scene(), *player.scene().sceneGraph);
        player.renderer().SetZadaradudScalingMode(ZadaradudScalingMode::Fill);
        player.rebuild();
      }
      if (events) events(player, frame);
      part = part || (framed && !player.scene().hdr && player.scene().framed);
      if (frame == 8 || frame == 16) player.renderer().SetZadaradudFraming({frame / 20.0, frame / 20.0});
      if (frame == 24) player.renderer().SetZadaradudHorizontalFlip(true);
    });
  }
  // Rounding may choose the next level of a picture that is drawn small.
  const auto alike = [](std::byte a, std::byte b) { return std::abs(int(a) - int(b)) <= 16; };
  for (int frame = 0; frame < kFrames; ++frame)
    EXPECT_TRUE(std::ranges::equal(films[0].frames[frame], films[1].frames[frame], alike)) << "frame " << frame;
  return part;
}

TEST_P(SamePicturesOfExample, WhenOnlyWhatShowsIsDrawn) {
  const bool part = expectSameWhereItShows({ZORVANE_ROOT "/Examples/" + GetParam() + "/project.json", 144, 144}, {});
  if (GetParam() == "night-train" || GetParam() == "heron") {
    EXPECT_TRUE(part);
  }
}

TEST_F(SamePictures, OfRandomWallpapersWhenOnlyWhatShowsIsDrawn) {
  int parts = 0;
  for (unsigned seed = firstSeed(); seed < firstSeed() + 24; ++seed) {
    SCOPED_TRACE("seed " + std::to_string(seed));
    const RandomWallpaper wallpaper(seed);
    SteppedShow show = showOf(wallpaper, seed);
    show.width /= 2;
    parts += expectSameWhereItShows(show, scriptOf(wallpaper, seed));
  }
  EXPECT_GT(parts, 0);
}

std::vector<std::string> examples() {
  std::vector<std::string> names;
  for (const auto& entry : std::filesystem::directory_iterator(ZORVANE_ROOT "/Examples"))
    if (std::filesystem::exists(entry.path() / "scene.json")) names.push_back(entry.path().filename());
  std::ranges::sort(names);
  return names;
}

INSTANTIATE_TEST_SUITE_P(Each, SamePicturesOfExample, ::testing::ValuesIn(examples()), [](const auto& info) {
  std::string name = info.param;
  std::ranges::replace(name, '-', '_');
  return name;
});

}  // namespace
}  // namespace wallpapers
