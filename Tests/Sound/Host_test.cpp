// What a host does with sound, through the plain functions.
#include <gtest/gtest.h>

#include <algorithm>
#include <thread>

#include "Api/TestPlaying.h"
#include "Audio/TestSounds.h"

namespace zadaradud::testing {
namespace {

std::string SceneOf(const std::string& objects) {
  return R"({"general": {"bloom": false, "orthogonalprojection": {"width": 64, "height": 36}}, "objects": [)" +
         objects + "]}";
}

void HandInLeft(double hertz) {
  std::vector<float> frames(2 * 4096);
  for (std::size_t i = 0; i < 4096; ++i)
    frames[2 * i] = float(std::sin(2 * std::numbers::pi * hertz * double(i) / 48000));
  ASSERT_EQ(tev_audio_submit_frames(48000, 4096, frames.data()), 0);
}

TEST(HostSound, PauseMuteAndVolumeReachTheDevice) {
  const TemporaryFolder folder;
  folder.Write("a.wav", WavOf(std::vector(9000, 0.5f)));
  const std::string source = folder.Write("scene.json", SceneOf(R"({"id": 1, "sound": ["a.wav"]})"));
  const std::string project = folder.Write("project.json", R"({"type": "scene"})");
  speaker::HandOutput output;
  char* answer = nullptr;
  ASSERT_EQ(tev_scene_capability_probe(project.c_str(), kAssets.c_str(), nullptr, nullptr, &answer), 0);
  tev_free_string(answer);
  Playing playing(source, true);
  ASSERT_TRUE(TestHost::waitFor([&] { return playing.frames() > 0; }));
  EXPECT_EQ(output.starts, 0);

  const auto hears = [&](float level) { return TestHost::waitFor([&] { return output.pull(10)[0] == level; }); };
  tev_scene_zadaradud_set_audio_muted(playing.scene, false);
  EXPECT_TRUE(hears(0.5f));
  tev_scene_zadaradud_set_audio_volume(playing.scene, 0.5f);
  EXPECT_TRUE(hears(0.25f));
  tev_scene_zadaradud_set_paused(playing.scene, true);
  EXPECT_TRUE(TestHost::waitFor([&] { return !output.runs(); }));
  tev_scene_zadaradud_set_paused(playing.scene, false);
  EXPECT_TRUE(hears(0.25f));
}

TEST(HostSound, TheExampleIsHeardWhileWallpapersComeAndGo) {
  const std::string example = kRoot / "Examples/wind-chimes";
  speaker::HandOutput output;
  std::atomic<int> loud = 0;
  const std::jthread device([&](const std::stop_token& stop) {
    for (; !stop.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(2)))
      if (std::ranges::max(output.pull(1200)) > 0.005f) ++loud;
  });
  const auto heard = [&] { return TestHost::waitFor([&, before = loud.load()] { return loud > before + 5; }); };
  LogCapture log;
  for (int round = 0; round < 3; ++round) {
    Playing playing(example + "/project.json");
    EXPECT_TRUE(heard());
    EXPECT_TRUE(TestHost::waitFor([&] { return playing.green(20, 19) > 150; })) << "the sun";
    tev_scene_zadaradud_set_paused(playing.scene, true);
    playing.play(example + "/scene.json");
    if (round != 1) {
      EXPECT_TRUE(heard());
    }
  }
  for (const std::string& line : log.Take()) EXPECT_EQ(line[0], '0') << line;
}

TEST(AudioResponse, ASweptToneWalksUpTheBandsOfItsSideWhichThenFall) {
  std::array<float, 128> bands{};
  const auto listen = [&] { return tev_audio_current_spectrum_128(bands.data(), bands.size(), nullptr) == 0; };
  for (int band = 33; band < 64; band += 6) {  // lower ones share bins with their neighbours
    EXPECT_TRUE(TestHost::waitFor([&] {
      listen();
      if (std::ranges::max_element(bands) - bands.begin() == band && bands[band] > 0.95f) return true;
      HandInLeft(20 * std::pow(800, (band + 0.5) / 64));
      return false;
    })) << band;
    EXPECT_EQ(*std::max_element(bands.begin() + 64, bands.end()), 0);
  }
  EXPECT_EQ(tev_audio_spectrum_is_stereo(), 1);
  EXPECT_TRUE(TestHost::waitFor([&] { return listen() && std::ranges::max(bands) == 0; }));
}

TEST(AudioResponse, AShadersBarsRiseAndFallOnlyWhileItIsOn) {
  const TemporaryFolder folder;
  folder.Write("bars.json", R"({"material": "material.json", "width": 64, "height": 36})");
  folder.Write("material.json", R"({"passes": [{"shader": "bars"}]})");
  folder.Write("shaders/bars.vert", ReadFile(kRoot / "Examples/wind-chimes/shaders/dusk.vert"));
  folder.Write("shaders/bars.frag", R"(uniform float g_AudioSpectrum16Left[16];
varying vec2 v_TexCoord;
void main() {
  gl_FragColor = vec4(0.0, step(1.0 - v_TexCoord.y, g_AudioSpectrum16Left[int(v_TexCoord.x * 16.0)]), 0.0, 1.0);
})");
  Playing playing(folder.Write("scene.json", SceneOf(R"({"id": 1, "image": "bars.json", "origin": "32 18 0"})")));
  const auto whileSounding = [](const std::function<bool()>& holds) {
    return TestHost::waitFor([&] { return HandInLeft(1000), holds(); });
  };
  const auto bar = [&] { return playing.green(9 * 4 + 2, 8); };
  ASSERT_TRUE(whileSounding([&] { return playing.frames() > 5 && bar() >= 0; }));
  EXPECT_EQ(bar(), 0);
  tev_scene_zadaradud_set_property_bool(playing.scene, tev_property_audio_response_enabled(), true);
  EXPECT_TRUE(whileSounding([&] { return bar() == 255; }));
  EXPECT_EQ(playing.green(2, 8), 0);
  EXPECT_TRUE(TestHost::waitFor([&] { return bar() == 0; }));
}

}  // namespace
}  // namespace zadaradud::testing
