// When and where particles are born.
#include <gmock/gmock.h>

#include <cmath>
#include <set>
#include <utility>

#include "Scene/Parse/Textures/TestTextures.h"
#include "Scene/SceneNode.h"
#include "Tests/Particles/TestNear.h"
#include "Tests/Particles/TestParticles.h"

namespace zadaradud::testing {
namespace {

std::string Emitter(const std::string& keys) { return R"("maxcount": 50000, "emitter": [{)" + keys + "}]"; }

TEST(Emitters, KeepTheirRateAtEveryFrameRate) {
  for (const int rate : {15, 30, 144}) {
    Simulation run(Emitter(R"("name": "boxrandom", "rate": 7.3)"));
    run.scene->requiredFps = rate;
    run.Frames(60 * rate, 1.0 / rate);
    EXPECT_NEAR(run.Slots().size(), 438, 1) << rate;
  }
}

TEST(Emitters, FollowTheirSchedule) {
  const struct {
    const char* keys;
    std::vector<int> births;  // in steps of a quarter of a second, after a first one of none
    bool goesOn = true;
  } cases[] = {
      {R"("rate": 2)", {0, 0, 1, 0, 1}},
      {R"("rate": 4, "delay": 0.5)", {0, 0, 0, 1, 1}},
      {R"("rate": 0, "instantaneous": 10)", {10, 0}, false},
      {R"("rate": 4, "instantaneous": 2)", {2, 0, 0, 1, 1}},
      {R"("rate": 1000, "flags": 2, "instantaneous": 3)", {3, 1, 1}},
      {R"("rate": 4, "duration": 0.5)", {0, 1, 1, 0}, false},
      {R"("rate": 0, "flags": 4, "instantaneous": 5)", {5, 5, 5}},
      {R"("rate": 8, "flags": 4, "maxtoemitperperiod": 3, "minperiodicduration": 0.6, "maxperiodicduration": 0.6,
          "minperiodicdelay": 0.6, "maxperiodicdelay": 0.6)",
       {0, 2, 1, 0, 0, 0, 2, 1}},
      {R"("rate": 1e38)", {0, 20000, 0}},
      {R"("rate": 8, "instantaneous": 3, "audioprocessingmode": 1)", {0, 0, 0}},  // in silence
  };
  for (const auto& c : cases) {
    Simulation run(Emitter(std::string(R"("name": "boxrandom", )") + c.keys));
    std::vector<int> births;
    for (std::size_t before = 0; births.size() < c.births.size(); before = run.Slots().size()) {
      run.Frame(births.empty() ? 0 : 0.25);
      births.push_back(static_cast<int>(run.Slots().size() - before));
    }
    EXPECT_EQ(births, c.births) << c.keys;
    EXPECT_EQ(run.System().Instances()[0]->emitting, c.goesOn) << c.keys;
  }
}

TEST(Emitters, FillTheirShapes) {
  const struct {
    const char* keys;
    Vector3d low, high;  // reached, and not passed
    double nearest;
  } cases[] = {
      {R"("name": "boxrandom")", {-256, -256, 0}, {256, 256, 0}, 0},
      {R"("name": "boxrandom", "directions": "1 0.5 1", "distancemin": "10 0 5", "distancemax": "20 40 5")",
       {-20, -20, -5},
       {20, 20, 5},
       11},
      {R"("name": "sphererandom", "directions": "1 1 1", "distancemin": 50, "distancemax": 50, "cone": 0.5)",
       {0, -50, -50},
       {50, 50, 50},
       49.99},
      {R"("name": "sphererandom", "distancemin": 30, "distancemax": 40, "sign": "0 -7 0")",
       {-40, -40, 0},
       {40, 0, 0},
       30},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.keys);
    Simulation run(
        Emitter(std::string(R"("instantaneous": 8000, "origin": "0 0 0", "speedmin": 3, "speedmax": 3, )") + c.keys));
    run.Frame(0);
    Vector3f low = run.Slots()[0].position, high = low;
    for (const Particle& p : run.Slots()) {
      for (int i = 0; i < 3; ++i) low[i] = std::min(low[i], p.position[i]), high[i] = std::max(high[i], p.position[i]);
      ASSERT_GE(linalg::Norm(p.position), c.nearest - 1e-3);
      if (linalg::Norm(p.position) < 0.02) continue;
      ASSERT_TRUE(Near(p.velocity, linalg::Normalized(p.position.Cast<double>()) * 3.0));
    }
    EXPECT_TRUE(Near(low, c.low, 0.04));
    EXPECT_TRUE(Near(high, c.high, 0.04));
  }
}

TEST(Emitters, TurnWithTheirPointAndStandStillWithoutADirection) {
  Simulation run(R"("controlpoint": [{}, {"offset": "0 0 5", "angles": "0 0 1.5707963"}], "emitter": [
      {"name": "sphererandom", "instantaneous": 1, "controlpoint": 1, "cone": 1, "distancemin": 9, "distancemax": 9,
       "origin": "1 0 0"},
      {"name": "boxrandom", "instantaneous": 1, "directions": "0 0 0", "speedmin": 5, "speedmax": 5}])");
  run.Frame(0);
  EXPECT_TRUE(Near(run.Slots()[0].position, {1, 9, 5}));
  EXPECT_TRUE(Near(run.Slots()[1].velocity, {}));
}

// 64 x 32 pixels: the left half clear, the right red above and green below.
void AddHalfClearPicture(Simulation& run, bool compressed, const std::string& object) {
  const std::string picture = run.folder.path() / (compressed ? "source.png" : "materials/half.png");
  OutputOf(
      "convert -size 64x32 'xc:rgba(0,0,255,0)' -fill red -draw 'rectangle 32,0 63,15' -fill lime "
      "-draw 'rectangle 32,16 63,31' png32:" +
      picture);
  if (compressed)
    OutputOf("python3 " ZORVANE_TESTS "/Fixtures/write_tex.py dxt5 " + picture + " " +
             (run.folder.path() / "materials/half.tex").string());
  run.Material("half", R"("shader": "genericimage2", "textures": ["half"])");
  run.folder.Write("half.json", R"({"material": "materials/half.json", "autosize": true})");
  run.Object(R"("image": "half.json", "size": "64 32", )" + object);
}

constexpr char kLinkToSecond[] = R"("dependencies": [{"id": 2, "index": 0, "type": "emitterimage"}])";

TEST(LayerImages, EmitFromTheOpaqueHalfInItsColours) {
  for (const bool compressed : {false, true}) {
    SCOPED_TRACE(compressed ? "DXT5" : "PNG");
    Simulation run;
    run.Layer(Emitter(R"("name": "layerimage", "rate": 0, "instantaneous": 3000)") + R"(, "starttime": 0.01)",
              std::string(R"("origin": "10 20 0", )") + kLinkToSecond);
    AddHalfClearPicture(run, compressed, R"("origin": "110 70 0", "scale": "2 2 2", "visible": false)");
    run.Load();
    ASSERT_EQ(run.Slots().size(), 3000u) << "linked before it is prewarmed";
    Vector3f low{999, 999, 0}, high;
    for (const Particle& p : run.Slots()) {
      for (int i = 0; i < 2; ++i) low[i] = std::min(low[i], p.position[i]), high[i] = std::max(high[i], p.position[i]);
      if (p.position.x() < 110 || std::abs(p.position.y() - 50) < 10) continue;  // colours mix where they meet
      ASSERT_TRUE(Near(p.color, p.position.y() > 50 ? Vector3d{1, 0, 0} : Vector3d{0, 1, 0}));
    }
    EXPECT_TRUE(Near(low, {104, 22, 0}));
    EXPECT_TRUE(Near(high, {160, 78, 0}));
  }
}

TEST(LayerImages, EmitFromAllOfAPlainColour) {
  Simulation run;
  run.Layer(Emitter(R"("name": "layerimage", "rate": 0, "instantaneous": 3000)"), kLinkToSecond);
  run.Object(R"("image": "models/util/solidlayer.json", "size": "64 32", "color": "1 0 0", "origin": "100 100 0")");
  run.Load();
  run.Frame(0.1);
  std::set<std::pair<int, int>> cells;  // of 16 x 16 pixels
  for (const Particle& p : run.Slots())
    cells.emplace(std::floor((p.position.x() - 68) / 16), std::floor((p.position.y() - 84) / 16));
  EXPECT_EQ(cells, (std::set<std::pair<int, int>>{{0, 0}, {0, 1}, {1, 0}, {1, 1}, {2, 0}, {2, 1}, {3, 0}, {3, 1}}));
}

TEST(LayerImages, PassOnTheLayersMotion) {
  Simulation run;
  run.Layer(Emitter(R"("name": "layerimage", "rate": 2, "flags": 786432, "speedmin": 0.5, "speedmax": 0.5,
                       "offsetmin": "0 0 7", "offsetmax": "0 0 7")"),
            kLinkToSecond);
  AddHalfClearPicture(run, false, R"("origin": "100 100 0")");
  run.Load();
  run.Frame(0.25);
  std::shared_ptr<SceneNode> picture = run.scene->sceneGraph->Children().back();
  ASSERT_EQ(picture->name, "2");
  picture->SetTranslate({110, 100, 0});
  run.Frame(0.25);
  ASSERT_EQ(run.Slots().size(), 1u);
  EXPECT_TRUE(Near(run.Slots()[0].velocity, {20, 0, 0}));
  EXPECT_TRUE(Near(run.Slots()[0].color, {1, 1, 1}));
  EXPECT_EQ(run.Slots()[0].position.z(), 7);
}

}  // namespace
}  // namespace zadaradud::testing
