// Every initializer and operator, from its entry in a file to what it does to one particle, worked out by hand.
#include <gmock/gmock.h>

#include <functional>
#include <numbers>
#include <set>

#include "Scene/Parse/Particles/WPParticleParser.h"
#include "Scene/Parse/wpscene/Emitter.h"
#include "Scene/Particle/ParticleNoise.h"
#include "Tests/Particles/TestNear.h"
#include "Tests/Particles/TestParticles.h"

namespace zadaradud::testing {
namespace {

using P = Particle&;
constexpr float kPi = std::numbers::pi_v<float>;

struct Row {
  std::string entries;  // each without its braces, divided by "}, {"
  std::function<void(P)> expect;
  std::size_t nth = 0;  // of the particles
};

// Point 3 moves from the origin to (2, 0, 0) during the step of half a second.
constexpr char kPoints[] =
    R"("controlpoint": [{}, {"offset": "0 8 0"}, {"offset": "10 0 0"}, {}, {"angles": "0 0 1.5707963"}])";

// One layer for each row: loading a scene takes longer than all else here.
void Play(Simulation& run, const std::vector<Row>& rows, const std::string& list, const std::string& file,
          const std::function<void(std::vector<Particle>&)>& arrange) {
  for (const Row& row : rows)
    run.Layer(file + ", " + kPoints + ", \"" + list + "\": [{" + row.entries + "}]", R"("origin": "-5 50 0")");
  run.Load();
  run.Frame(0);
  for (std::size_t i = 1; i <= rows.size(); ++i) {
    arrange(run.System(std::to_string(i)).Instances()[0]->particles);
    run.Script().SetParticleInstanceValue(std::to_string(i), "controlpoint3", std::vector<double>{2, 0, 0});
  }
  run.Frame(0.5);
}

void Check(const Simulation& run, const std::vector<Row>& rows, const Particle& untouched) {
  for (std::size_t i = 0; i < rows.size(); ++i) {
    SCOPED_TRACE(rows[i].entries);
    Particle wanted = untouched;
    rows[i].expect(wanted);
    ExpectAlike(run.System(std::to_string(i + 1)).Instances()[0]->particles.at(rows[i].nth), wanted);
  }
}

void CheckInitializers(const std::vector<Row>& rows) {
  Simulation run;
  Play(run, rows, "initializer",
       R"("emitter": [{"name": "boxrandom", "rate": 16, "origin": "3 4 0", "distancemax": 0}])", [](auto&) {});
  Check(run, rows, {.position = {3, 4, 0}, .lifetime = 0.5f});
}

// A quarter of the way through a life of four seconds once the step is over.
void CheckOperators(const std::vector<Row>& rows) {
  Particle start{.position = {3, 4, 0}, .lifetime = 3.5f, .initLifetime = 4, .velocity = {1, -2, 0}};
  start.initColor = {0.5f, 0.8f, 1};
  start.initAlpha = 0.8f;
  start.initSize = 10;
  start.random = 0.25f;
  start.angularVelocity = {0, 0, 2};
  start.previousPosition = {3, 10, 0};
  Simulation run;
  Play(run, rows, "operator", R"("maxcount": 1)", [&](auto& particles) { particles.at(0) = start; });
  start.ResetLooks();
  start.lifetime = 3;
  Check(run, rows, start);
}

TEST(Initializers, GiveValuesAndColours) {
  CheckInitializers({
      {R"("name": "lifetimerandom", "min": 3, "max": 3)", [](P p) { p.lifetime = 2.5f, p.initLifetime = 3; }},
      {R"("name": "lifetimerandom", "max": 0)", [](P p) { p.lifetime = -0.499f, p.initLifetime = 0.001f; }},
      {R"("name": "sizerandom", "min": 2, "max": 2}, {"name": "sizerandom", "min": 3, "max": 3)",
       [](P p) { p.size = 6; }},
      {R"("name": "sizerandom", "min": 2, "max": 9, "exponent": 1e12)", [](P p) { p.size = 2; }},
      {R"("name": "alpharandom", "min": 0.3, "max": 0.3)", [](P p) { p.alpha = 0.3f; }},
      {R"("name": "velocityrandom", "min": "1 2 3", "max": [1, 2, 3])",
       [](P p) {
         p.velocity = {1, 2, 3};
       }},
      {R"("name": "rotationrandom", "min": "1 2 3", "max": "1 2 3")",
       [](P p) {
         p.rotation = {1, 2, 3};
       }},
      {R"("name": "angularvelocityrandom", "min": 7, "max": 7)",
       [](P p) {
         p.angularVelocity = {7, 0, 0};
       }},
      {R"("name": "colorrandom", "min": "255 51 0", "max": "255 51 0")",
       [](P p) {
         p.color = {1, 0.2f, 0};
       }},
      {R"("name": "hsvcolorrandom", "huemin": 1.25, "huesteps": 1, "saturationmax": 0.5, "valuemin": 0.8, "valuemax": 0.8)",
       [](P p) {
         p.color = {0.6f, 0.8f, 0.4f};
       }},
      {R"("name": "colorlist", "colors": [0.2, "0.4 0.6 x 9", null, 1])",
       [](P p) {
         p.color = {0.2f, 0.4f, 0.6f};
       }},
      {R"("name": "colorlist", "colors": "1 0")", [](P) {}},
      {R"("name": "inheritinitialvaluefromevent", "input": "setsize")", [](P) {}},  // it has no parent
      {R"("name": "remapinitialvalue", "input": "distancetocontrolpoint", "inputrangemax": 10, "output": "maxlifetime",
          "operation": "add")",
       [](P p) { p.lifetime = 1, p.initLifetime = 1.5f; }},
      {R"("name": "remapinitialvalue", "input": "runtime", "transformfunction": "fbmnoise", "transforminputscale": 0.6)",
       [](P p) { p.size = 0.5f + 0.5f * ParticleNoise::Simplex1(0.3f); }},
  });
}

TEST(Initializers, PlaceAndPush) {
  const std::string around = R"("name": "mapsequencearoundcontrolpoint", "count": 4)";
  const std::string between = R"("name": "mapsequencebetweencontrolpoints", "controlpointend": 2, "count": 3)";
  const float angle = ParticleNoise::Simplex1(0.7f * (0.5f + 2)) * kPi * 0.5f + 1;
  CheckInitializers({
      {R"("name": "turbulentvelocityrandom", "speedmax": 100, "phasemin": 2, "phasemax": 2, "timescale": 0.7,
          "scale": 0.5, "offset": 1)",
       [&](P p) {
         p.velocity = {-100 * std::sin(angle), 100 * std::cos(angle), 0};
       }},
      {R"("name": "inheritcontrolpointvelocity", "controlpoint": 3, "max": 0.1)",
       [](P p) {
         p.velocity = {0.4f, 0, 0};
       }},
      {R"("name": "positionoffsetrandom", "scale": 0.1, "octaves": 2, "sign": "0 -1 0")",
       [](P p) {
         p.position +=
             {100 * ParticleNoise::Fbm2(0.3f, 0.5f, 2), -100 * std::abs(ParticleNoise::Fbm2(0.5f, 0.4f, 2)), 0};
       }},
      {around,
       [](P p) {
         p.position = {5, 0, 0};
       }},
      {around + R"(, "speedmin": "1 2 3", "speedmax": "1 2 3")",
       [](P p) {
         p.position = {0, 5, 0}, p.velocity = {-1, 2, 3};
       },
       1},
      {around,
       [](P p) {
         p.position = {0, 5, 0};
       },
       5},
      {around + R"(, "limitbehavior": "mirror")",
       [](P p) {
         p.position = {0, -5, 0};
       },
       5},
      {around + R"(, "axis": "1 0 0", "controlpoint": 4)",
       [](P p) {
         p.position = {0, 4, -3};
       },
       1},
      {between,
       [](P p) {
         p.position = {10, 4, 0};
       },
       2},
      {between + R"(, "flags": 5)", [](P p) { p.position = {}, p.size = 0.1f; }, 3},
      {between + R"(, "flags": 13)",
       [](P p) {
         p.position = {5, 7, 0};
       },
       1},
      {R"("name": "velocityrandom", "min": 5, "max": 5}, {)" + between + R"(, "flags": 2)",
       [](P p) {
         p.position = {0, 4, 0};
       }},
  });
}

TEST(Operators, MoveAndColourEachParticle) {
  const float swing = (std::sin(3.25f * (kPi / 2 + 1)) + 1) / 2 * 0.25f;
  const auto sway = [](float phase) { return 2.5f * (std::sin(2 * (phase + 1)) - std::sin(2 * (phase + 0.5f))); };
  CheckOperators({
      {R"("name": "movement", "gravity": "0 -10 0", "drag": 0.5)",
       [](P p) {
         p.position = {3.5f, 0.5f, 0}, p.velocity = {0.75f, -5.25f, 0};
       }},
      {R"("name": "movement", "drag": 100)",
       [](P p) {
         p.position = {3.5f, 3, 0}, p.velocity = {};
       }},
      {R"("name": "angularmovement", "force": "0 0 4", "drag": 0.5)",
       [](P p) { p.rotation[2] = 2, p.angularVelocity[2] = 3; }},
      {R"("name": "alphachange")", [](P p) { p.alpha = 0.6f; }},
      {R"("name": "alphachange", "starttime": 0.2, "endtime": 0.1, "endvalue": 0.5)", [](P p) { p.alpha = 0.4f; }},
      {R"("name": "alphachange", "starttime": 0.25, "endtime": 0.25)", [](P) {}},
      {R"("name": "sizechange", "starttime": 0.2, "endtime": 0.4, "endvalue": 3)", [](P p) { p.size = 15; }},
      {R"("name": "colorchange", "endvalue": "0 1 2")",
       [](P p) {
         p.color = {0.375f, 0.8f, 1.25f};
       }},
      {R"("name": "alphafade")", [](P p) { p.alpha = 0.4f; }},
      {R"("name": "alphafade", "fadeouttime": 0)", [](P p) { p.alpha = 0.3f; }},
      {R"("name": "oscillatealpha")", [&](P p) { p.alpha *= swing; }},
      {R"("name": "oscillatesize")", [&](P p) { p.size *= 0.8f + 0.4f * swing; }},
      {R"("name": "oscillateposition", "mask": "1 2 3")",
       [&](P p) {
         p.position += {sway(kPi / 2), 2 * sway(kPi), 3 * sway(kPi / 2)};
       }},
      {R"("name": "capvelocity", "maxspeed": 1)", [](P p) { p.velocity *= 1 / std::sqrt(5.0f); }},
      {R"("name": "capvelocity", "maxspeed": 0, "blendinend": 0.5)", [](P p) { p.velocity *= 0.5f; }},
      {R"("name": "capvelocity", "maxspeed": 0, "blendoutstart": 0.2, "blendoutend": 0.4)",
       [](P p) { p.velocity *= 0.25f; }},
      {R"("name": "inheritvaluefromevent")", [](P) {}},  // it has no parent
  });
}

TEST(Operators, SwayAParticleThatLivesForEverAboutItsPlace) {
  Simulation run(R"("initializer": [{"name": "lifetimerandom", "min": 1e30, "max": 1e30}], "operator": [
      {"name": "oscillateposition", "frequencymin": 5, "frequencymax": 5, "mask": "1 0 0", "scalemin": 10, "scalemax": 10, "phasemax": 0}])");
  float farthest = 0;
  for (int frame = 0; frame < 120; ++frame) {
    run.Frame(1.0 / 60);
    farthest = std::max(farthest, std::abs(run.Slots()[0].position.x()));
  }
  EXPECT_GT(farthest, 5);
  EXPECT_LT(farthest, 21);
}

// Seven, so that some are left over by groups of four.
TEST(Operators, CurvesInARowAllActOnParticlesOfEveryAge) {
  Simulation run(R"("emitter": [{"name": "boxrandom", "rate": 0, "instantaneous": 7}], "operator": [
      {"name": "alphafade"}, {"name": "sizechange"}, {"name": "alphachange"}, {"name": "colorchange", "endvalue": "0 1 3"},
      {"name": "sizechange", "endvalue": 2}, {"name": "alphafade"}, {"name": "colorchange", "endvalue": "1 0 1"}])");
  run.Frame(0);
  ASSERT_EQ(run.Slots().size(), 7u);
  for (int i = 0; i < 7; ++i) {
    Particle& p = run.Slots()[i];
    p.initLifetime = 8, p.lifetime = float(7 - i), p.initSize = 10;
  }
  run.Frame(0);
  for (int i = 0; i < 7; ++i) {
    SCOPED_TRACE(i);
    const Particle& p = run.Slots()[i];
    const float t = float(i + 1) / 8, fade = 2 * std::min(t, 1 - t);
    EXPECT_FLOAT_EQ(p.alpha, fade * (1 - t) * fade);
    EXPECT_FLOAT_EQ(p.size, 10 * (1 - t) * (1 + t));
    EXPECT_EQ(p.color, (Vector3f{1 - t, 1 - t, 1 + 2 * t}));
  }
}

TEST(Operators, FollowPointsAndFields) {
  const std::string attract = R"("name": "controlpointattract", )";
  CheckOperators({
      {attract + R"("scale": 8, "threshold": 10, "threadhold": 1)",
       [](P p) {
         p.velocity = {-0.2f, -3.6f, 0};
       }},
      {attract + R"("scale": 800, "threadhold": 10, "flags": 2)",
       [](P p) {
         p.velocity = {-2, -6, 0};
       }},
      {attract + R"("scale": 0, "controlpoint": 1, "flags": 1, "deletethreshold": 3.1)", [](P p) { p.lifetime = 0; }},
      {attract + R"("scale": 0, "controlpoint": 1, "flags": 1, "deletethreshold": 2.9)", [](P) {}},
      {R"("name": "reducemovementnearcontrolpoint", "distanceinner": 0, "distanceouter": 10, "reductioninner": 1)",
       [](P p) { p.velocity *= 0.75f; }},
      {R"("name": "maintaindistancetocontrolpoint", "controlpoint": 3, "distance": 10)",
       [](P p) {
         p.position = {8, 8, 0};
       }},
      {R"("name": "maintaindistancetocontrolpoint", "controlpoint": -1, "distance": 10, "variablestrength": 1)",
       [](P p) {
         p.position = {4.5f, 6, 0};
       }},
      {R"("name": "maintaindistancebetweencontrolpoints", "controlpointstart": 3, "controlpointend": 2)",
       [](P p) { p.position[0] = 4.4f; }},
      {R"("name": "turbulence", "mask": "1 2 3", "phasemin": 1, "phasemax": 5)",
       [](P p) {
         const auto noise = [](float x, float y, float z) { return 312.5f * ParticleNoise::Simplex3(x, y, z); };
         p.velocity += {noise(0.14f, 0.15f, 0.11f), 2 * noise(0.11f, 0.14f, 0.15f), 3 * noise(0.15f, 0.11f, 0.14f)};
       }},
      {R"("name": "vortex", "distanceinner": 0, "distanceouter": 10, "speedinner": 20)",
       [](P p) {
         p.velocity = {5, -5, 0};
       }},
      {R"("name": "vortex", "axis": "0 2 0", "flags": 1, "offset": "1 0 0", "speedinner": 8)",
       [](P p) { p.velocity[2] = 4; }},
      {R"("name": "vortex_v2", "axis": "0 0 0", "speedinner": 10)",
       [](P p) {
         p.velocity = {5, -5, 0};
       }},
      {R"("name": "vortex_v2", "flags": 2, "speedinner": 0)",
       [](P p) {
         p.velocity += Vector3f{3.5f, 3, 0} * (2 * (5 / std::sqrt(21.25f) - 1));
       }},
      {R"("name": "vortex_v2", "flags": 4, "speedinner": 0, "ringradius": 8, "ringwidth": 1, "ringpulldistance": 4,
          "ringpullforce": 2)",
       [](P p) {
         p.velocity += {1.75f, 1.5f, 0};
       }},
  });
}

TEST(Operators, Collide) {
  const std::string plane = R"("name": "collisionplane", "distance": 5)";
  CheckOperators({
      {plane, [](P p) { p.position[1] = 5, p.velocity[1] = 1; }},
      {plane + R"(, "collisionbehavior": "slide")", [](P p) { p.position[1] = 5, p.velocity[1] = 0; }},
      {plane + R"(, "collisionbehavior": "stop", "flags": 2)",
       [](P p) { p.position[1] = 5, p.velocity = p.angularVelocity = {}; }},
      {plane + R"(, "collisionbehavior": "delete", "flags": 1, "controlpoint": 1)",
       [](P p) { p.position[1] = 8, p.lifetime = 0; }},
      {plane + R"(, "flags": 1, "controlpoint": 4, "bouncefactor": 1)",
       [](P p) { p.position[0] = 0, p.velocity[0] = -1; }},
      {R"("name": "collisionsphere", "origin": 0, "radius": 10)",
       [](P p) {
         p.position = {6, 8, 0}, p.velocity = {1.9f, -0.8f, 0};
       }},
      {R"("name": "collisionsphere", "origin": "3 4 0")", [](P) {}},
      {R"("name": "collisionbox")", [](P) {}},
      {R"("name": "collisionbounds")", [](P p) { p.position[0] = 5, p.velocity[0] = -0.5f; }},
      {R"("name": "collisionquad", "origin": "0 5 0", "size": "7 1")",
       [](P p) { p.position[1] = 5.05f, p.velocity[1] = 1; }},
      {R"("name": "collisionquad", "origin": "0 5 0", "size": "5 9")", [](P) {}},
      {R"("name": "collisionquad", "origin": "0 11 0")", [](P) {}},  // it was behind already
      {R"("name": "collisionmodel")", [](P) {}},                     // it has no link
  });
}

TEST(Operators, Remap) {
  const auto remap = [](const std::string& keys) { return R"("name": "remapvalue", )" + keys; };
  // The input, unchanged, becomes the velocity.
  const auto input = [&](const std::string& name, Vector3f value, const std::string& more = "") {
    return Row{remap(R"("operation": "remap", "output": "velocity", "flags": 0, "input": ")" + name + "\"" + more),
               [value](P p) { p.velocity = value; }};
  };
  const auto number = [&](const std::string& name, float value, const std::string& more = "") {
    return input(name, {value, value, value}, more);
  };
  const auto wave = [&](const std::string& name, const std::string& scale, float value) {
    return number("lifetimefraction", value,
                  R"(, "transformfunction": ")" + name + R"(", "transforminputscale": )" + scale);
  };
  const auto twice = [&](const std::string& name) {
    return remap(R"("outputrangemax": 8, "output": ")" + name + "\"");
  };
  const auto noise = [](std::int32_t seed, int octaves) {
    return 0.5f + 0.5f * ParticleNoise::OpenSimplex2Fbm(0x3E800000 ^ seed, 0.25f, 0, octaves);
  };
  CheckOperators({
      number("maxlifetime", 4),
      number("size", 5),
      number("opacity", 0.8f),
      number("speed", std::sqrt(5.0f)),
      number("rotation", 0),
      number("angularspeed", 2),
      number("distancetocontrolpoint", 5),
      number("runtime", 0.5f),
      number("particlesystemtime", 0.5f),
      number("layertime", 0),
      number("positionbetweentwocontrolpoints", 0.5f),
      input("color", {0.5f, 0.8f, 1}),
      input("position", {3, 4, 0}),
      input("controlpoint", {10, 0, 0}, R"(, "inputcontrolpoint0": 2.9)"),
      input("deltatocontrolpoint", {-3, -4, 0}),
      input("directiontocontrolpoint", {-0.6f, -0.8f, 0}, R"(, "inputcontrolpoint0": -3e30)"),
      input("layerorigin", {-5, 50, 0}),
      input("position", {2, 2, 0}, R"(, "inputrangemin": "1 2", "inputrangemax": "2 3 1")"),
      number("position", 4, R"(, "inputcomponent": "y")"),
      number("position", 7, R"(, "inputcomponent": "sum")"),
      number("position", 7 / 3.0f, R"(, "inputcomponent": "average")"),
      number("velocity", -2, R"(, "inputcomponent": "min")"),
      number("velocity", 1, R"(, "inputcomponent": "max")"),
      input("position", {1, 4, 0}, R"(, "outputcomponent": "y")"),
      input("weather", {1, -2, 0}),
      wave("sine", "2", 0.5f),
      wave("square", "3", 1),
      wave("square", "2", 0),
      wave("saw", "5", 0.25f),
      wave("saw", "-1", -0.25f),
      wave("triangle", "7", 0.5f),
      wave("unheard of", "7", 0.25f),
      input("lifetimefraction", {noise(0, 1), noise(0x0B3924AD, 1), noise(0x493A8E83, 1)},
            R"(, "transformfunction": "simplexnoise")"),
      input("lifetimefraction", {noise(0, 16), noise(0x0B3924AD, 16), noise(0x493A8E83, 16)},
            R"(, "transformfunction": "fbmnoise", "transformoctaves": 2e9)"),
      {remap(R"("blendinend": 0.5)"), [](P p) { p.size = 6.25f; }},
      {remap(R"("operation": "divide")"), [](P) {}},
      {remap(R"("operation": "subtract", "input": "size", "output": "rotation", "outputrangemax": 3)"),
       [](P p) { p.rotation[2] = -3; }},
      {twice("opacity") + R"(, "flags": 2)", [](P) {}},
      {twice("opacity"), [](P p) { p.alpha = 1.6f; }},
      {twice("maxlifetime"), [](P p) { p.lifetime = 7, p.initLifetime = 8; }},
      {twice("speed"), [](P p) { p.velocity *= 2; }},
      {twice("angularspeed"), [](P p) { p.angularVelocity *= 2; }},
      {twice("color"), [](P p) { p.color *= 2; }},
      {twice("position"), [](P p) { p.position *= 2; }},
      {twice("distancetocontrolpoint") + R"(, "outputcontrolpoint0": 1)",
       [](P p) {
         p.position = {6, 0, 0};
       }},
      {twice("positionbetweentwocontrolpoints"),
       [](P p) {
         p.position = {3, 8, 0};
       }},
      {twice("deltatocontrolpoint") + R"(, "outputcomponent": "x")",
       [](P p) {
         p.position = {6, 4, 0};
       }},
      {remap(R"("operation": "remap", "output": "directiontocontrolpoint", "outputrangemax": "1 0 0")"),
       [](P p) {
         p.position = {-5, 0, 0};
       }},
      {twice("controlpoint") +
           R"(, "operation": "add", "outputcontrolpoint0": 1}, {"name": "collisionplane", "flags": 1, "controlpoint": 1)",
       [](P p) { p.position[1] = 10, p.velocity[1] = 1; }},
  });
}

TEST(Operators, BoidsPartAndAlignAndGather) {
  Simulation run(
      R"("emitter": [{"name": "boxrandom", "rate": 0, "instantaneous": 3}], "operator": [{"name": "boids"}])");
  run.Frame(0);
  const Vector3f places[] = {{0, 0, 0}, {10, 0, 0}, {500, 0, 0}}, speeds[] = {{0, 0, 0}, {0, 8, 0}, {1, 1, 0}};
  for (int i = 0; i < 3; ++i) run.Slots()[i].position = places[i], run.Slots()[i].velocity = speeds[i];
  run.Frame(0.1);
  EXPECT_TRUE(Near(run.Slots()[0].velocity, {-10 * 1.5 + 5 * 0.2, 4 * 0.1, 0}));
  EXPECT_TRUE(Near(run.Slots()[2].velocity, {1, 1, 0}));
}

TEST(Operators, RunTwiceWithHalfTheStepAtLowFrameRates) {
  for (const auto& [rate, fallen] : {std::pair(20u, -7.5), {21u, -10.0}}) {
    Simulation run(
        R"("operator": [{"name": "movement", "gravity": "0 -10 0"}, {"name": "alphachange", "startvalue": 0.5},
                                   {"name": "vortex", "axis": "1 0 0", "offset": "0 1e6 0", "speedouter": 1}])");
    run.scene->requiredFps = rate;
    run.Frame(1);
    EXPECT_NEAR(run.Slots()[0].position.y(), fallen, 1e-3) << rate;
    EXPECT_NEAR(run.Slots()[0].alpha, 0.5, 1e-4) << rate;
    EXPECT_NEAR(run.Slots()[0].velocity.z(), std::pow(rate / 40.0, 0.7), 1e-4) << rate;
  }
}

TEST(Operators, KnowTheWorldUnderATurnedAndScaledLayer) {
  Simulation run(
      R"("operator": [{"name": "movement", "gravity": "0 -100 0", "flags": 1}, {"name": "collisionbounds"}])",
      R"("origin": "100 10 0", "angles": "0 0 1.5707963", "scale": "0.5 0.5 0.5")");
  run.Frame(1);  // falls by 25 of the world's units, to 15 below the edge
  EXPECT_TRUE(Near(run.Slots()[0].position, {-20, 0, 0}));
  EXPECT_TRUE(Near(run.Slots()[0].velocity, {25, 0, 0}));
}

TEST(Initializers, HaveDefaultsForPixelsAndForUnitsOfTheWorld) {
  for (const bool flat : {true, false}) {
    Simulation run;
    if (!flat) run.document["general"]["orthogonalprojection"] = nullptr;
    run.Layer(R"("maxcount": 3000, "emitter": [{"name": "boxrandom", "instantaneous": 3000}], "initializer": [
        {"name": "sizerandom"}, {"name": "velocityrandom"}, {"name": "alpharandom", "min": 0, "exponent": 2},
        {"name": "hsvcolorrandom", "saturationmin": 1, "valuemin": 1}])");
    run.Load();
    run.Frame(0);
    const auto [small, large] = std::ranges::minmax(run.Slots(), {}, &Particle::size);
    EXPECT_NEAR(small.size, flat ? 5 : 0.001, flat ? 1 : 0.02);
    EXPECT_NEAR(large.size, flat ? 50 : 1, flat ? 1 : 0.02);
    float deepest = 0, alpha = 0;
    std::set<std::array<long, 3>> colours;
    for (const Particle& p : run.Slots()) {
      deepest = std::max(deepest, p.velocity.z());
      alpha += p.alpha / 3000;
      colours.insert({std::lround(p.color[0] * 99), std::lround(p.color[1] * 99), std::lround(p.color[2] * 99)});
    }
    EXPECT_NEAR(deepest, flat ? 0 : 1, 0.02);
    EXPECT_NEAR(alpha, 1 / 3.0, 0.04);
    EXPECT_EQ(colours.size(), 6u);
  }
}

TEST(Entries, OfUnknownNamesAreLoggedOnceAndDoNothing) {
  LogCapture log;
  Simulation run(R"("initializer": [{"name": "confetti"}, {"name": "confetti"}, 7], "operator": [{"name": "confetti"}],
      "emitter": [{"name": "confetti", "audioprocessingmode": 7}, {"name": "confetti", "audioprocessingmode": 7}])");
  std::vector<std::string> lines = log.Take();
  std::erase_if(lines, [](const std::string& line) { return line.starts_with("0 shader programs"); });
  EXPECT_THAT(lines,
              ::testing::UnorderedElementsAre("0 emitter audio processing mode 7 is not supported and is ignored",
                                              "0 particle emitter \"confetti\" is not decoded and does nothing",
                                              "0 particle initializer \"confetti\" is not decoded and does nothing",
                                              "0 particle operator \"confetti\" is not decoded and does nothing"));
  run.Frames(3, 1);
  EXPECT_TRUE(run.Slots().empty());
}

TEST(AudioGates, OpenAndCloseWithTheirBands) {
  audio::AudioSpectrumSnapshot heard;
  int demands = 0;
  ParticleParseContext context{.audioSource = [&]() -> const auto& {return heard;
}
, .audioDemand = [&] { ++demands; }
};  // namespace
const json gate = With(json::object(), R"("audioprocessingmode": 2, "audioprocessingfrequencystart": 3,
                                            "audioprocessingfrequencyend": 4)");
wpscene::Emitter emitter;
emitter.FromJson(With(gate, R"("name": "boxrandom", "rate": 40, "origin": 1, "distancemax": 0)"));
Simulation run(R"("maxcount": 1)");
ParticleSubSystem system(*run.scene->particles,
                         {.budget = std::make_shared<ParticleBudget>(),
                          .maxCount = 1000,
                          .emitters = {WPParticleParser::genParticleEmittOp(emitter, false, context)},
                          .operators = {WPParticleParser::genParticleOperatorOp(
                              With(gate, R"("name": "vortex", "speedinner": 8)"), context)}});
EXPECT_EQ(demands, 2);

const struct {
  std::size_t band;
  float value, level;
} moments[] = {{3, 0.8f, 0}, {4, 0.9f, 0.25f}, {3, 5, 1}, {5, 1, 0}, {4, NAN, 0}, {4, 1, 1}};
for (const auto& [band, value, level] : moments) {
  heard.bands16.left.fill(1);
  heard.bands16.right = {};
  heard.bands16.right[band] = value;
  run.scene->frameTime = 0.5;
  system.Stop();
  system.Play();
  system.Emitt();
  const std::vector<Particle> born = Living(system);
  EXPECT_NEAR(born.size(), 20 * level, level == 0.25f) << band << " " << value;
  for (const Particle& p : born) EXPECT_TRUE(Near(p.velocity, {0, -4 * level, 0}));
}
}  // namespace zadaradud::testing

}  // namespace
}  // namespace zadaradud::testing
