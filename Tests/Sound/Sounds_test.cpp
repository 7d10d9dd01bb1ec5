// Sound objects of scene files, heard through a device that is pulled by hand.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <nlohmann/json.hpp>
#include <random>
#include <set>

#include "Audio/TestSounds.h"
#include "Fs/WPPkgFs.h"
#include "Runtime/Layers/SoundLayers.h"
#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/TestWallpaper.h"
#include "Scene/Scene.h"

namespace zadaradud::testing {
namespace {

using nlohmann::json;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using Runs = std::vector<std::pair<float, std::size_t>>;  // a level, and for how many frames

class Sounds : public ::testing::Test {
 protected:
  Sounds() {
    folder.Write("a.wav", WavOf(std::vector(6000, 0.25f)));
    folder.Write("b.wav", WavOf(std::vector(1000, 0.5f)));
    manager.Play();
  }

  void Load(json objects) {
    manager.UnMountAll();
    for (std::size_t i = 0; i < objects.size(); ++i)
      objects[i].update({{"id", i + 1}, {"name", "s" + std::to_string(i)}});
    scene = WPSceneParser().Parse(wallpaper.request, json{{"objects", objects}}.dump(), wallpaper.vfs, manager);
  }
  void LoadOne(const std::string& object) { Load(json::array({json::parse(object)})); }
  SoundLayers& layers() { return *scene->runtime->sounds; }

  std::vector<float> Hear(std::size_t frames) { return Listen(manager, output, frames); }
  Runs HearRuns(std::size_t frames) {
    Runs runs;
    const std::vector<float> heard = Hear(frames);
    for (std::size_t i = 0; i < heard.size(); i += 2) {
      if (runs.empty() || runs.back().first != heard[i]) runs.emplace_back(heard[i], 0);
      ++runs.back().second;
    }
    return runs;
  }
  std::vector<std::string> Complaints() {
    std::vector<std::string> lines = log.Take();
    std::erase_if(lines, [](const std::string& line) { return line[0] == '0' || line.ends_with("using defaults"); });
    return lines;
  }

  LogCapture log;
  ClipFolder folder;
  TestWallpaper wallpaper{folder.path()};
  speaker::HandOutput output;
  audio::SoundManager manager;
  std::shared_ptr<Scene> scene;
};

TEST_F(Sounds, EveryFormatComesBackAtItsPitchAndLevelLooseAndPacked) {
  const struct {
    std::string file;
    int rate, channels;
  } cases[] = {{"8.wav", 8000, 1},   {"96.wav", 96000, 2}, {"22.ogg", 22050, 1}, {"44.ogg", 44100, 2},
               {"1.opus", 16000, 1}, {"2.opus", 48000, 2}, {"32.mp3", 32000, 1}, {"44.mp3", 44100, 2},
               {"1.flac", 11025, 1}, {"2.flac", 88200, 2}, {"24.m4a", 24000, 1}, {"48.m4a", 48000, 2}};
  for (const auto& each : cases)  // under names that tell nothing
    std::filesystem::rename(folder.Make(each.file, Tone(440, each.rate, 1, each.channels)),
                            folder.path() / (each.file + ".x"));
  const TemporaryFolder elsewhere;
  const std::string package = elsewhere.path() / "scene.pkg";
  OutputOf("python3 " ZORVANE_TESTS "/pack.py " + folder.path().string() + " " + package);

  for (const bool packed : {false, true}) {
    if (packed) {
      wallpaper.vfs.Mount("/assets", fs::WPPkgFs::CreatePkgFs(package));
    }
    for (const auto& each : cases) {
      LoadOne(R"({"sound": [")" + each.file + R"(.x"]})");
      Hear(9600);
      const std::vector<float> heard = Hear(24000);
      for (const int side : {0, 1}) EXPECT_NEAR(Amplitude(heard, side, 440), 0.5, 0.03) << each.file;
      if (!packed) std::filesystem::remove(folder.path() / (each.file + ".x"));
    }
  }
  EXPECT_THAT(Complaints(), ElementsAre());
}

TEST_F(Sounds, TwoOfThemMixAsFfmpegMixesThem) {
  const std::string low = folder.Make("low.ogg", Tone(330, 44100, 1, 2)),
                    high = folder.Make("high.flac", Tone(1234, 32000, 1, 6));
  Load(json::parse(R"([{"sound": ["low.ogg"], "volume": 0.8}, {"sound": ["high.flac"], "volume": 0.3}])"));
  const std::string convert = "aresample=48000:osf=flt:ochl=stereo,volume=";
  const std::vector<float> expected =
      FloatsOf(Ffmpeg("-i " + low + " -i " + high + " -filter_complex '[0]" + convert + "0.8[a];[1]" + convert +
                      "0.3[b];[a][b]amix=normalize=0' -f f32le -"));
  const std::vector<float> heard = Hear(45000);
  ASSERT_GT(expected.size(), heard.size());
  for (std::size_t i = 0; i < heard.size(); ++i) ASSERT_NEAR(heard[i], expected[i], 1e-4) << i;
}

TEST_F(Sounds, ALoopHasNoGapAndNoClick) {
  for (const double seconds : {0.5, 0.05}) {
    folder.Make("loop.wav", Tone(440, 44100, seconds));
    LoadOne(R"({"sound": ["loop.wav"]})");
    const std::vector<float> heard = Hear(100000);
    for (std::size_t i = 100; i < heard.size() / 2; ++i)
      ASSERT_NEAR(heard[2 * i], 0.5 * std::sin(2 * std::numbers::pi * 440 * double(i) / 48000), 2e-3) << i;
  }
}

TEST_F(Sounds, ModesSayWhatComesAfterAPiece) {
  LoadOne(R"({"sound": ["a.wav", "b.wav"]})");
  EXPECT_EQ(HearRuns(14500), (Runs{{0.25f, 6000}, {0.5f, 1000}, {0.25f, 6000}, {0.5f, 1000}, {0.25f, 500}}));
  layers().SetSoundLayerPlaybackMode("s0", "single");
  EXPECT_EQ(HearRuns(9000), (Runs{{0.25f, 5500}, {0, 3500}}));
  EXPECT_FALSE(layers().SoundLayerPlaying("s0"));
  layers().PlaySoundLayer("s0");
  EXPECT_EQ(HearRuns(9000), (Runs{{0.25f, 6000}, {0, 3000}}));

  LoadOne(R"({"sound": ["a.wav", "b.wav"], "playbackmode": "random", "mintime": 0.05, "maxtime": 0.02})");
  const Runs runs = HearRuns(300000);
  std::set<float> levels;
  std::set<std::size_t> waits;
  for (std::size_t i = 0; i + 2 < runs.size(); i += 2) {
    levels.insert(runs[i].first);
    waits.insert(runs[i + 1].second);
    EXPECT_EQ(runs[i].second, runs[i].first == 0.25f ? 6000u : 1000u);
    EXPECT_EQ(runs[i + 1].first, 0);
  }
  EXPECT_THAT(levels, ElementsAre(0.25f, 0.5f));
  ASSERT_GT(waits.size(), 10u);
  EXPECT_TRUE(*waits.begin() >= 959 && *waits.rbegin() <= 2400);
  EXPECT_TRUE(layers().SoundLayerPlaying("s0"));
}

TEST_F(Sounds, TheyStandGoOnInSilenceOrStartAnew) {
  LoadOne(R"({"sound": ["a.wav", "b.wav"], "startsilent": true, "muted": true})");
  EXPECT_EQ(HearRuns(500), (Runs{{0, 500}}));
  layers().PlaySoundLayer("s0");
  EXPECT_EQ(HearRuns(5000), (Runs{{0, 5000}}));
  layers().SetSoundLayerMuted("s0", false);
  layers().PauseSoundLayer("s0");
  EXPECT_EQ(HearRuns(500), (Runs{{0, 500}}));
  layers().PlaySoundLayer("s0");
  manager.SetMuted(true);
  EXPECT_FALSE(output.runs());
  manager.SetMuted(false);
  EXPECT_EQ(HearRuns(1500), (Runs{{0.25f, 1000}, {0.5f, 500}}));
  layers().StopSoundLayer("s0");
  layers().PlaySoundLayer("s0");
  manager.SetVolume(0.5f);
  EXPECT_EQ(HearRuns(6100), (Runs{{0.125f, 6000}, {0.25f, 100}}));

  manager.UnMountAll();
  EXPECT_FALSE(output.runs() || layers().HasSoundLayer("s0") || layers().PlaySoundLayer("s0") || layers().HasStream());
  EXPECT_EQ(layers().SoundLayerVolume("s0"), 0);
}

TEST_F(Sounds, VolumesFollowSlidersAndKeyframesAndTheSumIsClamped) {
  wallpaper.properties["loud"] = RuntimeScalarValue::Float(0.5f);
  LoadOne(R"({"sound": ["b.wav"], "volume": {"user": "loud", "value": 1}})");
  EXPECT_EQ(HearRuns(10), (Runs{{0.25f, 10}}));
  scene->runtime->properties->PreviewProjectPropertyOverride({{"loud", RuntimeScalarValue::Float(7)}});
  EXPECT_EQ(HearRuns(10), (Runs{{0.5f, 10}}));

  LoadOne(R"({"sound": ["b.wav"], "volume": {"value": 1, "animation": {"options": {"fps": 10, "length": 10},
              "c0": [{"frame": 0, "value": 0}, {"frame": 10, "value": 1}]}}})");
  EXPECT_EQ(HearRuns(10), (Runs{{0, 10}}));
  for (int i = 0; i < 5; ++i) scene->runtime->Tick(0.1);
  EXPECT_NEAR(Hear(1)[0], 0.25, 1e-3);

  Load(json::parse(R"([{"sound": ["b.wav"]}, {"sound": ["b.wav"]}, {"sound": ["b.wav"]}])"));
  EXPECT_EQ(HearRuns(10), (Runs{{1, 10}}));
}

TEST_F(Sounds, AHiddenOneStandsStillAndGoesOnOnceItShows) {
  wallpaper.properties["music"] = RuntimeScalarValue::Bool(false);
  Load(json::parse(R"([{"sound": ["a.wav", "b.wav"], "parent": 2}, {"visible": {"user": "music", "value": true}}])"));
  const auto show = [&](bool shown) {
    scene->runtime->properties->PreviewProjectPropertyOverride({{"music", RuntimeScalarValue::Bool(shown)}});
    scene->runtime->Tick(0.01);
  };
  EXPECT_EQ(HearRuns(500), (Runs{{0, 500}}));
  EXPECT_TRUE(layers().SoundLayerPlaying("s0"));
  show(true);
  EXPECT_EQ(HearRuns(5000), (Runs{{0.25f, 5000}}));
  show(false);
  EXPECT_EQ(HearRuns(500), (Runs{{0, 500}}));
  show(true);
  EXPECT_EQ(HearRuns(1500), (Runs{{0.25f, 1000}, {0.5f, 500}}));
}

TEST_F(Sounds, MembersAreReadAndWritten) {
  LoadOne(R"({"sound": ["a.wav"], "mintime": 2, "maxtime": 3, "attenuation": 4, "mindistance": 5, "startsilent": true,
              "muteineditor": true, "spatialization": true})");
  for (const auto& [member, value] : {std::pair{"mintime", 2},
                                      {"maxtime", 3},
                                      {"attenuation", 4},
                                      {"mindistance", 5},
                                      {"startsilent", 1},
                                      {"muteineditor", 1},
                                      {"spatialization", 1}}) {
    EXPECT_TRUE(layers().SetSoundLayerMember("s0", member, NAN));
    EXPECT_EQ(layers().SoundLayerMember("s0", member), value);
    EXPECT_TRUE(layers().SetSoundLayerMember("s0", member, 0));
    EXPECT_EQ(layers().SoundLayerMember("s0", member), 0);
  }
  EXPECT_FALSE(layers().SetSoundLayerMember("s0", "volume", 1) || layers().SoundLayerMember("nobody", "mintime"));
  EXPECT_EQ(layers().SoundLayerPlaybackMode("s0"), "loop");
  layers().SetSoundLayerVolume("s0", -INFINITY);
  EXPECT_EQ(layers().SoundLayerVolume("s0"), 1);
}

TEST_F(Sounds, AFileAtFaultCostsOneLineAndItself) {
  const std::string whole = ReadFile(folder.Make("whole.ogg", Tone(440, 44100, 1)));
  folder.Write("empty", "");
  folder.Write("cut", whole.substr(0, 300));
  folder.Write("frameless", WavOf({}));
  folder.Write("list", "ffconcat version 1.0\nfile " + (folder.path() / "a.wav").string() + "\n");
  for (const std::string name : {"missing", "empty", "cut", "frameless", "list"}) {
    Load({{{"sound", {name}}}});
    EXPECT_THAT(Complaints(), ElementsAre(HasSubstr(name)));
    EXPECT_FALSE(output.runs());
    Load({{{"sound", json::array({name, "b.wav"})}}});
    EXPECT_EQ(HearRuns(3000), (Runs{{0.5f, 3000}}));
    EXPECT_EQ(Complaints().size(), 1u);
  }

  folder.Write("wild.wav", WavOf({NAN, INFINITY, 3e38f}));
  LoadOne(R"({"sound": ["wild.wav"]})");
  EXPECT_EQ(HearRuns(3000), (Runs{{0, 3000}}));
}

TEST_F(Sounds, DamagedFilesEnd) {
  std::mt19937 chance(26);
  for (const std::string name : {"x.ogg", "x.opus", "x.mp3", "x.wav", "x.flac", "x.m4a"}) {
    const std::string whole = ReadFile(folder.Make(name, Tone(440, 24000, 0.4, 2) + " -bitexact "));
    for (int round = 0; round < 25; ++round) {
      std::string bytes = whole.substr(0, round % 5 ? whole.size() : 1 + chance() % whole.size());
      for (int i = 0; i < round; ++i)
        bytes[chance() % (round % 2 ? bytes.size() : std::min<std::size_t>(bytes.size(), 200))] = char(chance());
      folder.Write("damaged", bytes);
      LoadOne(R"({"sound": ["damaged"]})");
      EXPECT_TRUE(std::ranges::all_of(Hear(30000), [](float sample) { return std::abs(sample) <= 1; }));
      EXPECT_LE(Complaints().size(), 1u);
    }
  }
}

}  // namespace
}  // namespace zadaradud::testing
