// Children, spaces and control points: particles in relation to what moves around them.
#include <gmock/gmock.h>

#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Scene/SceneNode.h"
#include "Tests/Particles/TestNear.h"
#include "Tests/Particles/TestParticles.h"

namespace zadaradud::testing {
namespace {

// Two particles that start at (10, 20) and (30, 20), rise by 8 in a second and live for one.
constexpr char kRisers[] = R"("emitter": [
    {"name": "boxrandom", "rate": 0, "instantaneous": 1, "distancemax": 0, "origin": "10 20 0"},
    {"name": "boxrandom", "rate": 0, "instantaneous": 1, "distancemax": 0, "origin": "30 20 0"}],
  "initializer": [{"name": "velocityrandom", "min": "0 8 0", "max": "0 8 0"}], "operator": [{"name": "movement"}])";

std::string Child(const std::string& keys) { return R"(, "children": [{"name": "child.json", )" + keys + "}]"; }

SceneNode& NodeOf(const Simulation& run) { return *run.scene->runtime->nodes->FindNode("1"); }

// Where the living particles are drawn.
std::vector<Vector3d> Drawn(const ParticleSubSystem& system, const SceneNode& node, bool inWorld) {
  std::vector<Vector3d> places;
  for (const Particle& p : Living(system, inWorld))
    places.push_back(particle_maths::Moved(node.RenderTrans(), p.position.Cast<double>()));
  return places;
}

TEST(Children, StartWhereTheirParentsAre) {
  const struct {
    const char* type;
    bool childInWorld;
    std::vector<Vector3d> early, late;  // in the layer's space: after half a second, and after the parents' death
  } cases[] = {
      {"static", false, {{}}, {{}}},
      {"static", true, {{}}, {{}}},
      {"eventfollow", false, {{10, 24, 0}, {30, 24, 0}}, {{10, 26, 0}, {30, 26, 0}}},
      {"eventfollow", true, {{10, 22, 0}, {30, 22, 0}}, {{10, 22, 0}, {30, 22, 0}}},
      {"eventspawn", false, {{10, 24, 0}, {30, 24, 0}}, {{10, 26, 0}, {30, 26, 0}}},
      {"eventdeath", false, {}, {{10, 26, 0}, {30, 26, 0}}},
      {"eventdeath", true, {}, {{10, 26, 0}, {30, 26, 0}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.type) + (c.childInWorld ? " in the world" : ""));
    Simulation run;
    run.File("child", c.childInWorld ? R"("flags": 1, "renderer": [{"name": "sprite"}])" : "");
    run.Layer(kRisers + Child(std::string(R"("type": ")") + c.type + "\""),
              R"("origin": "100 50 0", "angles": "0 0 1.5707963", "scale": "2 2 2")");
    run.Load();
    for (const auto* wanted : {&c.early, &c.late}) {
      run.Frames(wanted == &c.early ? 2 : 4, 0.25);
      const auto places = Drawn(*run.System().Children()[0], *NodeOf(run).Children()[0], c.childInWorld);
      ASSERT_EQ(places.size(), wanted->size());
      for (std::size_t i = 0; i < places.size(); ++i)
        EXPECT_TRUE(Near(places[i], {100 - 2 * (*wanted)[i].y(), 50 + 2 * (*wanted)[i].x(), 0}));
    }
  }
}

TEST(Children, InheritFromTheirParents) {
  Simulation run;
  run.File("child", R"("initializer": [{"name": "sizerandom", "min": 2, "max": 2},
      {"name": "inheritinitialvaluefromevent"}, {"name": "inheritinitialvaluefromevent", "input": "multiplysize"},
      {"name": "inheritinitialvaluefromevent", "input": "addvelocity"},
      {"name": "inheritinitialvaluefromevent", "input": "addsize"}],
    "operator": [{"name": "inheritvaluefromevent", "input": "multiplyopacity", "blendinend": 0.5},
                 {"name": "inheritvaluefromevent", "input": "setrotation"}])");
  run.Layer(R"("initializer": [{"name": "colorlist", "colors": "1 0.5 0"}, {"name": "sizerandom", "min": 5, "max": 5},
      {"name": "alpharandom", "min": 0.2, "max": 0.2}, {"name": "velocityrandom", "min": 3, "max": 3},
      {"name": "rotationrandom", "min": 2, "max": 2}])" +
            Child(R"("type": "eventspawn")"));
  run.Load();
  run.Frame(0.25);
  ExpectAlike(Living(*run.System().Children()[0]).at(0), {.lifetime = 0.75f,
                                                          .color = {1, 0.5f, 0},
                                                          .alpha = 0.6f,
                                                          .size = 5,
                                                          .velocity = {3, 0, 0},
                                                          .rotation = {2, 0, 0}});
}

TEST(Children, FollowTheParticlesOfABurstUntilTheyDie) {
  Simulation run;
  run.File("tail", R"("emitter": [{"name": "boxrandom", "rate": 20}],
      "initializer": [{"name": "lifetimerandom", "min": 0.1, "max": 0.1}])");
  run.File("child", R"("initializer": [{"name": "lifetimerandom", "min": 1, "max": 1}],
      "children": [{"name": "tail.json", "type": "eventfollow"}])");
  run.Layer(kRisers + Child(R"("type": "eventdeath")"));
  run.Load();
  const ParticleSubSystem& tails = *run.System().Children()[0]->Children()[0];
  run.Frames(30, 0.05);
  EXPECT_GE(Living(tails).size(), 2u);
  run.Frames(20, 0.05);
  EXPECT_TRUE(Living(tails).empty());
  EXPECT_FALSE(run.System().IsPlaying());
}

TEST(Children, AreLimitedAndUsedAgain) {
  for (const auto& [keys, instances] : {std::pair(R"("maxcount": 3)", 3u),
                                        {R"("maxcount": -5)", 1u},
                                        {R"("maxcount": 99)", 5u},
                                        {R"("probability": -2)", 0u}}) {
    Simulation run;
    run.File("child", R"("initializer": [{"name": "lifetimerandom", "min": 0.1, "max": 0.1}])");
    run.Layer(
        R"("emitter": [{"name": "boxrandom", "rate": 20}], "initializer": [{"name": "lifetimerandom", "max": 0}])" +
        Child(std::string(R"("type": "eventdeath", )") + keys));
    run.Load();
    run.Frames(8, 0.25);
    EXPECT_EQ(run.System().Children()[0]->Instances().size(), instances) << keys;
  }
}

TEST(Children, EachHaveTheirOwnSequenceAndStartTime) {
  Simulation run;
  run.File("child", R"("starttime": 0.33, "controlpoint": [{}, {"offset": "9 0 0"}],
      "emitter": [{"name": "boxrandom", "rate": 10, "distancemax": 0}],
      "initializer": [{"name": "mapsequencebetweencontrolpoints", "count": 10}])");
  run.Layer(kRisers + Child(R"("type": "eventfollow")"));
  run.Load();
  run.Frame(0);
  const std::vector<Particle> children = Living(*run.System().Children()[0]);
  ASSERT_EQ(children.size(), 6u);
  for (int i = 0; i < 6; ++i) EXPECT_TRUE(Near(children[i].position, {10.0 + i / 3 * 20 + i % 3, 20, 0})) << i;
}

TEST(Children, AndTrailsStayWithTheirParticleWhenARopeSortsIt) {
  Simulation run;
  run.File("child", "");
  run.Layer(R"("renderer": [{"name": "rope"}, {"name": "ropetrail", "length": 0.1}],
      "emitter": [{"name": "boxrandom", "rate": 4}], "initializer": [{"name": "lifetimerandom", "min": 0.9, "max": 0.9}])" +
            Child(R"("type": "eventfollow", "maxcount": 99)"));
  run.Load();
  for (int frame = 0; frame < 12; ++frame) {
    run.Frame(0.25);
    const ParticleInstance& rope = *run.System().Instances()[0];
    for (std::size_t slot = 0; slot < rope.particles.size(); ++slot)
      for (std::uint32_t age = 0; age < rope.trails.Count(slot); ++age)
        ASSERT_EQ(rope.trails.Sample(slot, age), rope.particles[slot].position) << frame;
  }
  EXPECT_TRUE(std::ranges::is_sorted(run.Slots(), {}, &Particle::lifetime));
  std::vector<float> origins;
  for (const auto& instance : run.System().Children()[0]->Instances()) origins.push_back(instance->origin.x());
  ASSERT_EQ(origins.size(), 12u);
  for (int i = 0; i < 4; ++i) EXPECT_EQ(origins[8 + i], run.Slots()[i].position.x());
}

TEST(WorldSpace, ParticlesStayBehindWhenTheirLayerMoves) {
  Simulation run(R"("flags": 1, "renderer": [{"name": "sprite"}, {"name": "ropetrail"}],
      "emitter": [{"name": "sphererandom", "rate": 1, "cone": 1, "distancemin": 5, "distancemax": 5}],
      "initializer": [{"name": "lifetimerandom", "min": 9, "max": 9}, {"name": "velocityrandom", "min": 1, "max": 1}])",
                 R"("origin": "100 50 0")");
  run.Frame(1);
  run.scene->runtime->layers->SetNodeTranslate("1", {200, 60, 0});
  run.scene->runtime->layers->SetNodeRotation("1", {0, 0, 1.5707963f});
  run.Frame(1);
  for (const SceneNode* node : {&NodeOf(run), NodeOf(run).Children()[0].get()}) {
    const auto places = Drawn(run.System(), *node, true);
    EXPECT_TRUE(Near(places.at(0), {105, 50, 0}));
    EXPECT_TRUE(Near(places.at(1), {200, 65, 0}));
  }
  EXPECT_TRUE(Near(run.Slots()[1].velocity, {0, 1, 0}));
  EXPECT_TRUE(Near(run.System().Instances()[0]->trails.Sample(0, 2), {-95, -10, 0}));
}

TEST(Controlpoints, LieUnderThePointerOrAtTheirPlaceInTheWorld) {
  for (const bool inWorld : {false, true}) {
    Simulation run(std::string(inWorld ? R"("flags": 1, )" : "") + R"("controlpoint": [{"flags": 2, "offset": "1 0 0"},
                       {"flags": 1}, {"flags": 2, "offset": "100 70 0"}])",
                   R"("origin": "100 50 0", "angles": "0 0 1.5707963", "scale": "2 2 2")");
    run.scene->pointer = ScenePointer{.inScene = {80, 90, 30}};
    run.Frame(0);
    const ParticleControlpoints& points = run.System().Controlpoints();
    EXPECT_TRUE(Near(points[0].position, inWorld ? Vector3d{0, 2, 0} : Vector3d{1, 0, 0}));
    EXPECT_TRUE(Near(points[1].position, inWorld ? Vector3d{-20, 40, 30} : Vector3d{20, 10, 15}));
    EXPECT_TRUE(Near(points[2].position, inWorld ? Vector3d{0, 20, 0} : Vector3d{10, 0, 0}));
  }
}

TEST(Controlpoints, OfAChildFollowItsParentsPoints) {
  const struct {
    const char *point, *child;
    Vector3d place;  // in the first instance's space; the parent's point 1 is at (50, 60)
  } cases[] = {
      {R"("flags": 4, "parentcontrolpoint": 1)", R"("origin": "10 0 0", "scale": "2 2 2")", {20, 30, 0}},
      {R"("flags": 12, "parentcontrolpoint": 1)", R"("origin": "10 0 0")", {50, 60, 0}},
      {R"("flags": 4, "parentcontrolpoint": 1)", R"("type": "eventfollow")", {40, 40, 0}},
      {R"("flags": 4, "parentcontrolpoint": 2, "offset": 7)", R"("type": "static")", {7, 0, 0}},
      {R"("flags": 4, "parentcontrolpoint": 4294967295, "offset": 7)", R"("type": "static")", {7, 0, 0}},
      // The parent's first particle.
      {R"("offset": 7)", R"("flags": 1)", {10, 20, 0}},
      {R"("offset": 7)", R"("flags": 1, "origin": "10 0 0", "scale": "2 2 2")", {0, 10, 0}},
      {R"("offset": 7)", R"("flags": 1, "type": "eventfollow")", {0, 0, 0}},
  };
  for (const auto& c : cases) {
    Simulation run;
    run.File("child", std::string(R"("controlpoint": [{)") + c.point + "}]");
    run.Layer(kRisers + Child(c.child) + R"(, "controlpoint": [{}, {"offset": "50 60 0"}, {"offset": 99}],
                  "operator": [{"name": "vortex", "controlpoint": 1}])",
              R"("origin": "100 50 0", "angles": "0 0 1")");
    run.Load();
    run.Frame(0);
    EXPECT_TRUE(Near(run.System().Children()[0]->Instances()[0]->particles.at(0).position, c.place))
        << c.point << c.child;
  }
}

TEST(Controlpoints, ReachGrandchildrenThroughTheirOwnParent) {
  Simulation run;
  const std::string follows = R"("controlpoint": [{"flags": 4}])";
  run.File("grandchild", follows);
  run.File("child", follows + R"(, "children": [{"name": "grandchild.json", "type": "eventfollow"}])");
  run.Layer(R"("controlpoint": [{"offset": "5 6 0"}], )" + (kRisers + Child(R"("type": "eventfollow")")));
  run.Load();
  run.Frame(0);
  const std::vector<Particle> grandchildren = Living(*run.System().Children()[0]->Children()[0]);
  ASSERT_EQ(grandchildren.size(), 2u);
  for (const Particle& p : grandchildren) EXPECT_TRUE(Near(p.position, {5, 6, 0}));
}

}  // namespace
}  // namespace zadaradud::testing
