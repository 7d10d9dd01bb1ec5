// Files that are missing, damaged or greedy cost their own part alone.
#include <gmock/gmock.h>

#include <random>

#include "Runtime/Layers/NodeRegistry.h"
#include "Scene/SceneNode.h"
#include "Tests/Particles/TestParticles.h"

namespace zadaradud::testing {
namespace {

using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::IsSupersetOf;

const SceneMesh::Submesh& MeshOf(const Simulation& run) {
  return run.scene->runtime->nodes->FindNode("1")->mesh->submeshes->front();
}

TEST(MissingParts, AreLoggedAndLeftOut) {
  Simulation run;
  run.Material("broken", R"("shader": "absent")");
  const std::string broken = R"("material": "materials/broken.json", "renderer": [{"name": "sprite"}])";
  run.File("broken", broken);
  run.File("huge", R"("maxcount": 20000, "renderer": [{"name": "rope", "subdivision": 32}])");
  run.File("fine", "");
  run.Layer(R"("children": [{"name": "absent.json"}, {"name": "broken.json"}, {"name": "huge.json", "maxcount": 4},
                            {"name": "fine.json"}])");
  run.Layer(broken);
  run.Layer(R"("material": "absent.json")");
  run.Layer(R"("maxcount": 0)");
  run.Layer(R"("emitter": [{"name": "layerimage"}, {"name": "boxrandom"}])",
            R"("dependencies": [{"id": 99, "index": 0, "type": "emitterimage"}])");
  LogCapture log;
  run.Load();
  const std::vector<std::string> lines = log.Take();
  EXPECT_THAT(
      lines,
      IsSupersetOf({"1 can't load child particle json: absent.json", "1 particle material 'absent' cannot be loaded",
                    "1 particle mesh of 2640000 quads is too large", "1 object 2 (2) could not be built",
                    "1 object 3 (3) could not be built", "0 particle file with a capacity of zero is skipped",
                    "0 particle link 0 (emitterimage) names object 99, which is no linkable layer"}));
  EXPECT_THAT(lines, ::testing::Not(Contains("1 object 4 (4) could not be built")));
  for (const char* layer : {"2", "3", "4"}) EXPECT_FALSE(run.scene->runtime->nodes->HasNodeNamed(layer)) << layer;
  run.Frame(1);
  ASSERT_EQ(run.System().Children().size(), 1u);
  EXPECT_EQ(Living(*run.System().Children()[0]).size(), 1u);
  EXPECT_EQ(Living(run.System("5")).size(), 5u);
}

TEST(Meshes, GrowWithTheLivingAndKeepTheirIndices) {
  Simulation run(R"("maxcount": 20000, "renderer": [{"name": "rope", "subdivision": 32}],
                    "emitter": [{"name": "boxrandom", "rate": 0, "instantaneous": 10}])");
  run.Frame(0);
  EXPECT_LT(MeshOf(run).vertexArrays[0].Capacity() * sizeof(float), 300'000u);
  EXPECT_EQ(MeshOf(run).indexArrays[0].DrawIndexCount(), 9u * 33 * 6);
  EXPECT_EQ(MeshOf(run).indexArrays[0].Width(), SceneIndexWidth::Bits32);

  const std::uint64_t revision = MeshOf(run).indexArrays[0].Revision();
  run.Slots()[0].lifetime = 0;
  run.Frame(0);
  EXPECT_EQ(MeshOf(run).indexArrays[0].Revision(), revision);
  EXPECT_EQ(MeshOf(run).vertexArrays[0].UploadSize(), 8u * 33 * 4 * 28);
}

TEST(Meshes, AreWrittenOnlyWhileTheyAreSeen) {
  Simulation run(R"("renderer": [{"name": "sprite"}])");
  SceneNode& node = *run.scene->runtime->nodes->FindNode("1");
  node.visible = false;
  run.scene->particles->Emitt();
  EXPECT_EQ(MeshOf(run).indexArrays[0].DrawIndexCount(), 0u);
  node.visible = true;
  run.scene->particles->RebuildVisibleMeshes();
  EXPECT_EQ(MeshOf(run).indexArrays[0].DrawIndexCount(), 6u);
}

TEST(Meshes, OfOneObjectShareTheirLimit) {
  Simulation run(R"("maxcount": 50, "emitter": [{"name": "boxrandom", "instantaneous": 50}])");
  run.Frame(0);
  const auto budget = std::make_shared<ParticleBudget>();
  budget->TakeQuads(1, ParticleBudget::kMostMeshBytes - 70 * 280);
  ParticleMesh first({}, 50, budget), second({}, 50, budget);
  const auto meshes = {first.Mesh(), second.Mesh()};
  ParticleRenderer renderers[] = {{first, {}, {}}, {second, {}, {}}};
  LogCapture log;
  for (int frame = 0; frame < 3; ++frame)
    for (ParticleRenderer& renderer : renderers) {
      renderer.Invalidate();
      renderer.Generate(run.System().Instances(), 0);
    }
  std::vector<std::size_t> quads;
  for (const auto& mesh : meshes) quads.push_back(mesh->submeshes->front().indexArrays[0].DrawIndexCount() / 6);
  EXPECT_THAT(quads, ElementsAre(50, 20));
  EXPECT_THAT(log.Take(), ElementsAre("1 particles need 50 quads but the mesh holds 20; the rest are not drawn"));
}

std::pair<std::size_t, std::size_t> SlotsAndInstances(const ParticleSubSystem& system) {
  std::pair<std::size_t, std::size_t> sum{0, system.Instances().size()};
  for (const auto& instance : system.Instances()) sum.first += instance->particles.size();
  for (const auto& child : system.Children()) {
    const auto [slots, instances] = SlotsAndInstances(*child);
    sum = {sum.first + slots, sum.second + instances};
  }
  return sum;
}

TEST(Objects, HaveLimitsOnParticlesAndInstances) {
  Simulation run;
  run.File("child", R"("initializer": [], "emitter": [{"name": "boxrandom", "instantaneous": 60, "directions": 0}])");
  run.Layer(R"("maxcount": 20000, "emitter": [{"name": "boxrandom", "instantaneous": 20000}], "children": [
      {"name": "child.json", "type": "eventspawn", "maxcount": 2147483647}])");
  run.Load();
  LogCapture log;
  run.Frame(0);
  EXPECT_EQ(SlotsAndInstances(run.System()), (std::pair<std::size_t, std::size_t>(1'000'000, 20'000)));
  EXPECT_THAT(log.Take(), ElementsAre(::testing::EndsWith("further births are dropped")));

  run.System().Stop();
  run.System().EmitParticles(5);
  run.Frame(0);
  EXPECT_EQ(SlotsAndInstances(run.System()), (std::pair<std::size_t, std::size_t>(305, 6)));
}

TEST(Prewarming, OnlyMovesTheClockBeyondItsLimits) {
  Simulation run;
  run.Layer(R"("starttime": 1000)");
  // Each step costs a fiftieth of what loading may.
  run.Layer(R"("starttime": 1000, "maxcount": 1000, "emitter": [{"name": "boxrandom", "instantaneous": 1000}],
               "operator": )" +
            json(std::vector<json>(999, {{"name", "collisionbox"}})).dump());
  run.Load();
  for (const auto& [layer, lived] : {std::pair("1", 300.0), {"2", 10.0}}) {
    EXPECT_NEAR(run.System(layer).Time(), 1000, 0.3);
    EXPECT_NEAR(1e6 - run.System(layer).Instances()[0]->particles[0].lifetime, lived, 0.01);
  }
}

TEST(Prewarming, OfNestedChildrenEndsWithinTheFrame) {
  Simulation run;
  run.Layer(R"("starttime": 1e9, "maxcount": 1, "initializer": [{"name": "lifetimerandom", "max": 0}],
      "emitter": [{"name": "boxrandom", "rate": 100}],
      "children": [{"name": "layer1.json", "type": "eventspawn", "maxcount": 1e6}])");
  run.File("top", R"("children": [{"name": "layer1.json", "type": "eventspawn"}])");
  run.document["objects"][0]["particle"] = "top.json";
  run.Load();
  run.Frame(0.1);
  // One on each of the nine levels, and as many more on the last as there was time for: 100,000 steps, 6000 for each.
  EXPECT_NEAR(SlotsAndInstances(run.System()).second, 9 + 17, 2);
}

void CollectValues(json& node, std::vector<json*>& values) {
  values.push_back(&node);
  if (node.is_structured())
    for (json& child : node) CollectValues(child, values);
}

TEST(DamagedFiles, PlayToTheEnd) {
  json whole = With(kOneParticle, R"("maxcount": 12, "starttime": 0.2, "flags": 0, "sequencemultiplier": 1,
    "renderer": [{"name": "rope", "subdivision": 1, "uvscale": 1}, {"name": "ropetrail", "segments": 3, "length": 1}],
    "controlpoint": [{"flags": 4, "parentcontrolpoint": 0, "offset": 1, "angles": 1}, {"flags": 1}],
    "emitter": [{"name": "sphererandom", "rate": 30, "instantaneous": 2, "controlpoint": 0, "cone": 0, "speedmax": 1,
                 "directions": "1 1 1", "flags": 4, "maxperiodicduration": 1, "delay": 0, "duration": 9}],
    "initializer": [{"name": "lifetimerandom", "max": 1, "exponent": 1}, {"name": "hsvcolorrandom", "huemin": 0, "huesteps": 2},
      {"name": "colorlist", "colors": ["1 0 0"], "huenoise": 1}, {"name": "positionoffsetrandom", "octaves": 2, "scale": 1},
      {"name": "mapsequencearoundcontrolpoint", "count": 3, "axis": 1}, {"name": "turbulentvelocityrandom", "timescale": 1}],
    "operator": [{"name": "movement", "gravity": 1, "drag": 0}, {"name": "turbulence", "scale": 1, "blendinend": 0.5},
      {"name": "boids", "flags": 1}, {"name": "vortex_v2", "controlpoint": 1, "flags": 7},
      {"name": "remapvalue", "output": "controlpoint", "outputcontrolpoint0": 1, "transformfunction": "fbmnoise",
       "transformoctaves": 2, "transforminputscale": 1}],
    "children": [{"name": "child.json", "type": "eventfollow", "maxcount": 2, "flags": 1, "controlpointstartindex": 1,
                  "scale": "1 1 1", "probability": 1}])");
  const json damage =
      json::parse(R"([null, true, -1, 0, 1, 7, 4294967295, -2147483649, 1e300, -1e300, 1e-300, "nan nan nan",
                                      "inf -inf 1e39", "0 0 0", "", [], {}, [[]], {"value": "x"}])");
  std::mt19937 chance(21);
  Simulation run;
  run.folder.Write("child.json", With(whole, R"("children": [], "renderer": [])").dump());
  for (int i = 0; i < 150; ++i) {
    json file = whole;
    if (i % 10 != 0) file["renderer"] = json::array();
    for (int hit = 0; hit < 6; ++hit) {
      std::vector<json*> values;
      for (const auto& [key, member] : file.items())
        if (key != "material" && key != "maxcount" && key != "starttime") CollectValues(member, values);
      *values[chance() % values.size()] = damage[chance() % damage.size()];
    }
    run.Layer(file.dump().substr(1, file.dump().size() - 2));
  }
  LogCapture quiet;
  run.Load();
  run.Frames(6, 0.2);
  int alive = 0;
  for (int i = 1; i <= 150; ++i)
    if (const ParticleSubSystem* system = run.scene->particles->ForLayer(std::to_string(i)))
      alive += !Living(*system).empty();
  EXPECT_GT(alive, 50);
}

TEST(ParticleLayersOfOneName, AreBothPrewarmed) {
  Simulation run;
  for (int i = 0; i < 2; ++i) run.Layer(R"("starttime": 1)", R"("id": 7, "name": "")");
  run.Load();
  EXPECT_EQ(Living(run.System("__we_layer_7")).size(), 1u);
  run.Frame(0.1);
}

}  // namespace
}  // namespace zadaradud::testing
