// All that follows the sound hears the same in a frame.
#include <gtest/gtest.h>

#include "Audio/TestTones.h"
#include "Runtime/Events/AudioResponse.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Scene.h"
#include "Scripting/Engine/TestPatience.h"
#include "Tests/Puppets/Stage.h"
#include "Tests/Renderer/SteppedPlayer.h"

namespace puppets {
namespace {

using zadaradud::testing::HandInTone;

constexpr int kPitch = 21;  // 984 Hz, in the tenth of sixteen bands

// Each is white while that band sounds: a shader at x = 20, particles that live for one frame at 64, a script at 108.
void AddListeners(Stage& stage) {
  stage.Write("shaders/band.vert", zadaradud::testing::ReadFile(stage.Path("shaders/swap.vert")));
  stage.Write("shaders/band.frag", R"(uniform float g_AudioSpectrum16Left[16];
    void main() { gl_FragColor = vec4(CAST3(step(0.5, g_AudioSpectrum16Left[9])), 1.0); })");
  stage.WriteMaterial("band", {{"shader", "band"}});
  stage.Write("band.json", R"({"material": "materials/band.json"})");
  stage.Add({{"image", "band.json"}, {"size", "20 20"}, {"origin", "20 48 0"}});

  stage.WriteMaterial("spark", {{"shader", "genericparticle"}, {"textures", {"util/white"}}});
  stage.Write("sparks.json", R"({"material": "materials/spark.json", "maxcount": 20, "renderer": [{"name": "sprite"}],
    "emitter": [{"name": "boxrandom", "rate": 100, "distancemax": 0, "audioprocessingmode": 3,
                 "audioprocessingfrequencystart": 9, "audioprocessingfrequencyend": 9, "audioprocessingbounds": "0.5 0.5"}],
    "initializer": [{"name": "lifetimerandom", "min": 0.05, "max": 0.05}, {"name": "sizerandom", "min": 20, "max": 20}]})");
  stage.Add({{"particle", "sparks.json"}});

  stage.Add({{"image", "models/util/solidlayer.json"},
             {"size", "20 20"},
             {"origin", "108 48 0"},
             {"alpha", {{"value", 0}, {"script", R"(const bands = engine.registerAudioBuffers(16);
                                                    export function update() { return bands.left[9] > 0.5 ? 1 : 0; })"}}}});
}

TEST(AudioResponse, MovesAShaderAParticleGateAndAScriptInTheSameFrame) {
  const zadaradud::testing::LogCapture quiet;
  const zadaradud::testing::PatientScripts patient;
  Stage stage;
  AddListeners(stage);
  wallpapers::SteppedPlayer player({.project = stage.Save(), .width = kWidth, .height = kHeight});
  AudioResponse& sound = *player.scene().runtime->audio;
  sound.SetAudioResponseEnabled(true);
  player.frame();

  const auto lit = [&](int x) { return player.shown()[4 * (48 * kWidth + x)] == std::byte{255}; };
  int loudFrames = 0;
  for (int frame = 0; frame < 200 && loudFrames < 5; ++frame) {
    const bool loud = frame % 3 != 2;
    HandInTone(loud ? kPitch : 0);
    player.tick();
    HandInTone(loud ? 0 : kPitch);  // too late for this frame
    ASSERT_TRUE(player.draw());
    // On a busy machine the tone may have faded before the frame began.
    const bool heard = loud && sound.CurrentAudioSpectrumSnapshot().bands16.left[9] > 0.5f;
    ASSERT_EQ((std::array{lit(20), lit(64), lit(108)}), (std::array{heard, heard, heard})) << "frame " << frame;
    loudFrames += heard;
  }
  EXPECT_EQ(loudFrames, 5);
}

}  // namespace
}  // namespace puppets
