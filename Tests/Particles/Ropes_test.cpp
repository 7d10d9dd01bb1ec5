// Ropes and trails while time passes, at any number of frames a second. What they look like is in Tests/Tables.
#include <gtest/gtest.h>

#include <cmath>

#include "Runtime/Layers/NodeRegistry.h"
#include "Scene/SceneMesh.h"
#include "Scene/SceneNode.h"
#include "Tests/Particles/TestParticles.h"

namespace zadaradud::testing {
namespace {

constexpr int kFrameRates[] = {15, 30, 60, 144};

// Particles that fly to the right by 40 in a second.
const std::string kFlight =
    R"({"name": "velocityrandom", "min": "40 0 0", "max": "40 0 0"}], "operator": [{"name": "movement"}])";

void Play(Simulation& run, int frameRate, double seconds) {
  run.scene->requiredFps = frameRate;
  run.Frames(static_cast<int>(seconds * frameRate), 1.0 / frameRate);
}

// Where the pieces of a plain rope begin and end, each with its place along the picture.
std::vector<std::pair<double, double>> PictureAlongRope(const Simulation& run) {
  constexpr std::size_t kFloats = 28;
  const SceneMesh& mesh = *run.scene->runtime->nodes->FindNode("1")->mesh;
  const SceneVertexArray& vertices = mesh.submeshes->front().vertexArrays.front();
  std::vector<std::pair<double, double>> places;
  for (std::size_t at = 0; at < vertices.UploadSize(); at += 4 * kFloats) {
    const float* const piece = &vertices.Data()[at];
    const double length = piece[7] - 1, number = piece[11];
    places.push_back({piece[0], number / length});
    places.push_back({piece[4], (number + 1) / length});
  }
  return places;
}

TEST(Ropes, HoldTheirPictureStillWhileParticlesComeAndGo) {
  const struct {
    const char *lifetime, *renderer, *object;
    double pictures, length;
  } cases[] = {
      {R"("min": 4, "max": 4)", "", "", 1, 160},
      {R"("min": 2, "max": 4)", "", "", 1, 160},
      {R"("min": 4, "max": 4)", R"(, "uvscale": 3)",
       R"("instanceoverride": {"rate": 1.5, "count": 0.7, "lifetime": 0.5})", 3, 80},
  };
  for (const auto& c : cases)
    for (const int frameRate : kFrameRates) {
      Simulation run(R"("emitter": [{"name": "boxrandom", "rate": 5.3, "distancemax": 0}],
          "renderer": [{"name": "rope")" +
                         std::string(c.renderer) + R"(}],
          "initializer": [{"name": "lifetimerandom", )" +
                         c.lifetime + "}, " + kFlight,
                     c.object);
      Play(run, frameRate, 5);
      for (int frame = 0; frame < frameRate; ++frame) {
        run.Frame(1.0 / frameRate);
        const auto places = PictureAlongRope(run);
        ASSERT_GT(places.size(), 20u);
        for (const auto& [x, picture] : places)
          ASSERT_NEAR(picture, c.pictures * (1 - x / c.length), 0.002) << &c - cases << " at " << frameRate;
      }
    }
}

// The trail hangs on a child that follows its parent and has no speed of its own.
TEST(RopeTrails, RememberAPlaceInEveryPeriodWhereverTheFramesFall) {
  for (const int frameRate : kFrameRates) {
    Simulation run;
    run.File("child", R"("renderer": [{"name": "ropetrail", "length": 0.5, "segments": 20}])");
    run.Layer(R"("children": [{"name": "child.json", "type": "eventfollow"}],
        "initializer": [{"name": "lifetimerandom", "min": 1e6, "max": 1e6}, )" +
              kFlight);
    run.Load();
    Play(run, frameRate, 1);
    for (int frame = 0; frame < frameRate; ++frame) {
      run.Frame(1.0 / frameRate);
      const ParticleTrails& trails = run.System().Children()[0]->Instances()[0]->trails;
      ASSERT_EQ(trails.Count(0), 20u);
      const double head = run.Slots()[0].position.x(), newest = std::round(trails.Sample(0, 0).x());
      ASSERT_NEAR(head - newest, 0.5, 0.501) << frameRate;
      for (std::uint32_t age = 0; age < 20; ++age)
        ASSERT_NEAR(trails.Sample(0, age).x(), newest - age, 0.001) << frameRate;
    }
  }
}

}  // namespace
}  // namespace zadaradud::testing
