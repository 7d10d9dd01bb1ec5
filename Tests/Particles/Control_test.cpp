// What users, keyframes and scripts do to particles.
#include <gmock/gmock.h>

#include <limits>

#include "Runtime/Layers/LayerRegistration.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Scene/SceneNode.h"
#include "Tests/Particles/TestNear.h"
#include "Tests/Particles/TestParticles.h"

namespace zadaradud::testing {
namespace {

using ::testing::ElementsAre;
using ::testing::Optional;
using Value = RuntimeScalarValue;

constexpr char kStream[] = R"("emitter": [{"name": "boxrandom", "rate": 1, "distancemax": 0}])";

TEST(Overrides, ChangeWhatTheFileAccepts) {
  const std::string file = R"("initializer": [{"name": "lifetimerandom", "min": 4, "max": 4},
      {"name": "colorrandom", "min": "255 255 255"}, {"name": "velocityrandom", "min": 1, "max": 1}], "flags": )";
  const struct {
    const char* flags;
    int version;
    std::size_t count;
    Particle wanted;
  } cases[] = {
      {"0",
       5,
       3,
       {.lifetime = 7, .color = {0.5f, 0.5f, 1}, .alpha = 0.5f, .size = 6, .initLifetime = 8, .velocity = {7, 0, 0}}},
      {"0",
       4,
       3,
       {.lifetime = 7, .color = {0.25f, 0.25f, 1}, .alpha = 0.5f, .size = 6, .initLifetime = 8, .velocity = {7, 0, 0}}},
      {"248", 4, 1, {.lifetime = 3, .alpha = 0.5f, .initLifetime = 4, .velocity = {1, 0, 0}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.flags) + " in version " + std::to_string(c.version));
    Simulation run;
    run.document["version"] = c.version;
    run.Layer(file + c.flags, R"("instanceoverride": {"alpha": 0.5, "size": 6, "speed": 7, "lifetime": 2, "count": 3,
                                                     "rate": 4, "brightness": 9, "color": "127.5 127.5 255"})");
    run.Load();
    run.Frame(0.25);
    ASSERT_EQ(run.Slots().size(), c.count);
    ExpectAlike(run.Slots()[0], c.wanted);
  }
}

TEST(Overrides, ShiftEveryKindOfColour) {
  for (const char* colours :
       {R"("initializer": [])", R"("initializer": [{"name": "colorlist", "colors": ["1 0 0"]}])",
        R"("initializer": [{"name": "hsvcolorrandom", "huesteps": 1, "saturationmin": 1, "valuemin": 1}])",
        R"("operator": [{"name": "colorchange", "startvalue": "1 0 0"}])"}) {
    Simulation run(colours, R"("instanceoverride": {"colorn": "0 0.4 0.8"})");
    run.Frame(0);
    EXPECT_TRUE(Near(run.Slots()[0].color, {0, 0.4, 0.8})) << colours;
  }
}

TEST(Overrides, FollowTheUserFromTheStartAndWhilePlaying) {
  Simulation run;
  run.Layer(kStream, R"("instanceoverride": {"size": {"user": "big", "value": 2},
      "colorn": {"user": "hue", "value": "1 1 1"}, "controlpoint0": {"user": "hue", "value": "0 0 0"}})");
  run.Load({{"big", Value::Float(3)}, {"hue", Value::String("1 0 0")}});
  run.Frame(1);
  run.Choose("big", Value::Float(NAN));
  run.Frame(1);
  run.scene->runtime->properties->ApplyProjectProperties({{"big", Value::Float(5)}, {"hue", Value::String("0 0 1")}});
  run.Frame(1);
  ASSERT_EQ(run.Slots().size(), 3u);
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(run.Slots()[i].size, i < 2 ? 3 : 5);
    EXPECT_TRUE(Near(run.Slots()[i].color, i < 2 ? Vector3d{1, 0, 0} : Vector3d{0, 0, 1}));
    EXPECT_EQ(run.Slots()[i].position, run.Slots()[i].color);
  }
}

TEST(Overrides, FollowKeyframes) {
  const std::string ramp = R"("animation": {"c0": [{"frame": 0, "value": 0}, {"frame": 2, "value": 1}],
                                            "options": {"fps": 1, "length": 2, "mode": "single"}})";
  Simulation run(R"("emitter": [{"name": "boxrandom", "rate": 2, "distancemax": 0}])",
                 R"("instanceoverride": {"count": {"value": 1, )" + ramp +
                     R"(}, "controlpoint0": {"value": "0 5 0", )" + ramp + "}}");
  std::vector<std::size_t> counts;
  for (int i = 0; i < 4; ++i) run.Frame(1), counts.push_back(run.Slots().size());
  EXPECT_THAT(counts, ElementsAre(0, 1, 3, 5));
  EXPECT_TRUE(Near(run.Slots().at(0).position, {0.5, 5, 0}));
  EXPECT_TRUE(Near(run.Slots().at(1).position, {1, 5, 0}));
}

TEST(Overrides, AnAmountThatWasZeroComesBackUnlessTheEmitterHasEnded) {
  const struct {
    const char* duration;
    bool stopped, comesBack;
  } cases[] = {{"0", false, true}, {"0", true, false}, {"2", false, false}};
  for (const auto& c : cases) {
    Simulation run;
    run.Layer(std::string(R"("initializer": [], "emitter": [{"name": "boxrandom", "duration": )") + c.duration + "}]",
              R"("instanceoverride": {"count": {"user": "amount", "value": 1}})");
    run.Load({{"amount", Value::Float(1)}});
    run.Frame(0.5);
    run.Choose("amount", Value::Float(0));
    run.Frames(5, 0.5);
    if (c.stopped) run.System().Stop(), run.Frame(0.5);
    EXPECT_FALSE(run.scene->particles->Active());
    run.Choose("amount", Value::Float(1));
    EXPECT_TRUE(run.scene->particles->Active());
    run.Frame(0.5);
    EXPECT_EQ(Living(run.System()).empty(), !c.comesBack) << c.duration << c.stopped;
    EXPECT_EQ(run.scene->particles->Active(), c.comesBack);
  }
}

TEST(Scripts, PlayPauseStopAndEmit) {
  Simulation run(R"("emitter": [{"name": "boxrandom", "rate": 4}], "initializer": [])");
  const struct {
    const char* verb;
    int count, frames;  // of a quarter of a second; a particle is seen in three
    std::size_t living;
    bool playing, awake;
  } steps[] = {
      {"isPlaying", 0, 2, 2, true, true}, {"pause", 0, 1, 2, false, true},      {"pause", 0, 2, 0, false, false},
      {"emit", 5, 0, 5, false, true},     {"emit", 0, 0, 6, false, true},       {"emit", -1, 0, 6, false, true},
      {"play", 0, 1, 7, true, true},      {"stop", 0, 0, 0, false, true},       {"stop", 0, 1, 0, false, false},
      {"emit", 2, 1, 2, true, true},      {"isPlaying", 0, 3, 0, false, false}, {"play", 0, 2, 2, true, true},
      {"emit", 2, 2, 3, true, true},  // the flow pays for a burst
  };
  for (const auto& step : steps) {
    SCOPED_TRACE(&step - steps);
    EXPECT_TRUE(run.Script().ParticlePlayback("1", step.verb, step.count));
    run.Frames(step.frames, 0.25);
    EXPECT_EQ(Living(run.System()).size(), step.living);
    EXPECT_EQ(run.Script().ParticlePlayback("1", "isPlaying", 0), step.playing);
    EXPECT_EQ(run.scene->particles->Active(), step.awake);
  }
  EXPECT_FALSE(run.Script().ParticlePlayback("1", "dance", 0));
  EXPECT_FALSE(run.Script().ParticlePlayback("2", "play", 0));
}

TEST(Scripts, ReadAndWriteEveryField) {
  Simulation run;
  run.Layer(std::string(kStream) + R"(, "initializer": [{"name": "lifetimerandom", "min": 4, "max": 4},
                                                       {"name": "velocityrandom", "min": 1, "max": 1}])");
  run.Load();
  const auto read = [&](const char* field) { return run.Script().ParticleInstanceValue("1", field); };
  const double notSet = std::numeric_limits<float>::max();
  EXPECT_THAT(read("colorn"), Optional(ElementsAre(-1, -1, -1)));
  EXPECT_THAT(read("controlpointangle7"), Optional(ElementsAre(notSet, 0, 0)));

  const std::pair<const char*, std::vector<double>> writes[] = {{"alpha", {0.5}},
                                                                {"size", {3}},
                                                                {"count", {2}},
                                                                {"speed", {5}},
                                                                {"lifetime", {2}},
                                                                {"rate", {0.5}},
                                                                {"brightness", {4}},
                                                                {"colorn", {1, 0.5, 0}},
                                                                {"controlpoint0", {7, 8, 9}},
                                                                {"controlpointangle7", {0, 0, 1}}};
  for (const auto& [field, values] : writes) run.Set(field, values);
  for (const bool applied : {false, true}) {
    if (applied) run.Frame(1);
    for (const auto& [field, values] : writes) EXPECT_THAT(read(field), Optional(values)) << field;
  }
  ASSERT_EQ(run.Slots().size(), 1u);
  ExpectAlike(run.Slots()[0], {.position = {7, 8, 9},
                               .lifetime = 7.5,
                               .color = {1, 0.5f, 0},
                               .alpha = 0.5f,
                               .size = 3,
                               .initLifetime = 8,
                               .velocity = {5, 0, 0}});
  EXPECT_TRUE(Near(run.System().Controlpoints()[7].Turned({1, 0, 0}), {std::cos(1), std::sin(1), 0}));

  run.Set("rate", {-3});
  run.Frame(1);
  EXPECT_THAT(read("rate"), Optional(ElementsAre(0.01f)));
  const std::pair<const char*, std::vector<double>> refused[] = {
      {"alpha", {1, 2, 3}},         {"colorn", {1}}, {"size", {1e39}}, {"size", {NAN}},
      {"controlpoint8", {1, 2, 3}}, {"", {1}}};
  for (const auto& [field, values] : refused)
    EXPECT_FALSE(run.Script().SetParticleInstanceValue("1", field, values)) << field;
  EXPECT_EQ(read("color"), std::nullopt);
}

TEST(RopeTrails, TellTheirMaterialOfABoundScaleUntilTheLayerIsGone) {
  Simulation run;
  run.Layer(R"("renderer": [{"name": "sprite"},
      {"name": "ropetrail", "segments": 5, "uvscrolling": true, "uvscale": {"user": "repeats", "value": 1}}])");
  run.Load({{"repeats", Value::Float(2)}});
  const auto material = run.scene->runtime->nodes->FindNode("1")->Children()[0]->mesh->FirstMaterial();
  EXPECT_THAT(material->constants["g_RenderVar0"].values(), ElementsAre(9, 0, 0, 4.5));
  run.Choose("repeats", Value::Float(3));
  EXPECT_THAT(material->constants["g_RenderVar0"].values(), ElementsAre(9, 0, 0, 3));

  run.Set("size", {2});
  run.scene->runtime->registration->UnregisterNode("1");
  EXPECT_FALSE(run.Script().HasParticleLayer("1"));
  run.Choose("repeats", Value::Float(9));
  run.Frame(1);
  EXPECT_EQ(material->constants["g_RenderVar0"][3], 3);
  EXPECT_FALSE(run.scene->particles->Active());
}

}  // namespace
}  // namespace zadaradud::testing
