// Where particles meet puppets, texts, models and the sound that the machine plays.
#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <thread>

#include "Audio/AudioResponseService.h"
#include "Runtime/Events/AudioResponse.h"
#include "Runtime/Texts/TextLayers.h"
#include "Tests/Particles/TestNear.h"
#include "Tests/Particles/TestParticles.h"
#include "Tests/Puppets/Stage.h"

namespace zadaradud::testing {
namespace {

// "bar.mdl": 32 wide and 8 high, on a bone that its animation lifts by 30.
void WriteBar(const Simulation& run, const std::string& bone) {
  json bar = json::parse(R"({"animations": [{"tracks": [[[0, 30, 0], [0, 30, 0]]]}], "bones": [{)" + bone + "}]}");
  bar["meshes"] = {puppets::Rectangles({{-16, -4, 16, 4, 0}}, "bar")};
  puppets::RunFixture("write_mdl.py " + (run.folder.path() / "bar.mdl").string() + " " +
                      run.folder.Write("description.json", bar.dump()));
  run.Material("bar", R"("shader": "genericimage2", "textures": ["util/white"])");
  run.folder.Write("bar.json", R"({"material": "materials/bar.json", "puppet": "bar.mdl"})");
}

constexpr char kPlaced[] = R"(, "origin": "100 50 0", "scale": "2 2 2", "animationlayers": [{"animation": 1}])";

TEST(Puppets, EmitFromWhereTheirBonesHaveMovedThem) {
  Simulation run;
  WriteBar(run, "");
  run.Layer(R"("emitter": [{"name": "layerimage", "rate": 10}])",
            R"("dependencies": [{"id": 2, "index": 0, "type": "emitterimage"}])");
  run.Object(std::string(R"("image": "bar.json", "size": "32 32")") + kPlaced);
  for (const bool visible : {true, false}) {
    run.document["objects"][1]["visible"] = visible;
    run.Load();
    run.Frame(0);
    run.Frame(0.1);
    ASSERT_EQ(run.Slots().size(), 1u) << visible;
    const Vector3f place = run.Slots()[0].position;
    EXPECT_TRUE(std::abs(place.x() - 100) <= 32 && std::abs(place.y() - 110) <= 8) << visible;
  }
}

TEST(Texts, EmitFromTheirNewWordsEvenWhileHidden) {
  Simulation run;
  run.Layer(R"("emitter": [{"name": "layerimage", "rate": 500}],
               "initializer": [{"name": "lifetimerandom", "min": 0.15, "max": 0.15}])",
            R"("dependencies": [{"id": 2, "index": 0, "type": "emitterimage"}])");
  run.Object(R"("text": {"user": "words", "value": ""}, "pointsize": 12, "horizontalalign": "left", "visible": false,
                "origin": "20 90 0")");
  run.Load({{"words", RuntimeScalarValue::String("H")}});
  const auto births = [&] {
    run.Frames(3, 0.1);
    std::vector<float> places;
    for (const Particle& particle : Living(run.System())) places.push_back(particle.position.x());
    std::ranges::sort(places);
    return places;
  };
  const std::vector<float> before = births();
  ASSERT_FALSE(before.empty());
  EXPECT_GT(before.front(), 20);
  EXPECT_LT(before.back(), 60);

  run.Choose("words", RuntimeScalarValue::String("        H"));
  run.Frame(0.1);
  TextLayers& texts = *run.scene->runtime->texts;
  for (texts.PumpTextLayerCache(); texts.TextLayoutInFlight(); texts.PumpTextLayerCache()) texts.WaitForTextLayout();
  const std::vector<float> after = births();
  ASSERT_FALSE(after.empty());
  EXPECT_GT(after.front(), before.back() + 30);
}

TEST(Models, PushParticlesOutOfTheBoxesOnTheirBones) {
  Simulation run;
  WriteBar(run, R"("hitBoxSize": [16, 4, 1])");
  run.Layer(R"("emitter": [{"name": "layerimage"},
                           {"name": "boxrandom", "rate": 10, "distancemax": 0, "origin": "110 101 0"}],
               "operator": [{"name": "collisionmodel"}])",
            R"("origin": "10 10 0", "dependencies": [{"id": 2, "index": 1, "type": "collisionmodel"}])");
  run.Object(std::string(R"("model": "bar.mdl")") + kPlaced);
  run.Load();
  run.Frame(0);
  run.Frame(0.1);
  ASSERT_EQ(run.Slots().size(), 1u);
  EXPECT_TRUE(Near(run.Slots()[0].position, {110, 108, 0}));
}

TEST(Music, OpensAnEmittersGate) {
  Simulation run(R"("emitter": [{"name": "boxrandom", "rate": 100, "audioprocessingmode": 3,
                                "audioprocessingfrequencyend": 15, "audioprocessingbounds": "0.01 0.01"}])");
  AudioResponse& sound = *run.scene->runtime->audio;
  ASSERT_TRUE(sound.SceneRequiresAudioResponse());
  run.Frames(3, 0.1);
  EXPECT_TRUE(run.Slots().empty());

  sound.SetAudioResponseEnabled(true);
  std::vector<float> tone(4800);
  for (std::size_t i = 0; i < tone.size(); ++i) tone[i] = std::sin(static_cast<float>(i) * 0.13f);
  for (int tries = 0; tries < 6000 && run.Slots().empty(); ++tries) {
    ASSERT_TRUE(audio::SubmitMonoAudioFrames(48000, 4800, tone.data(), nullptr));
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    run.Frame(0.1);
  }
  EXPECT_FALSE(run.Slots().empty());
}

}  // namespace
}  // namespace zadaradud::testing
