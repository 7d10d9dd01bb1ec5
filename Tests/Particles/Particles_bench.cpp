#define STB_PERLIN_IMPLEMENTATION
#include <stb_perlin.h>

#include <algorithm>
#include <vector>

#include "SideBySide/Allocations.h"
#include "SideBySide/SideBySide.h"
#include "Tests/Particles/TestParticles.h"

namespace zadaradud::testing {
namespace {

constexpr float kStep = 1.0f / 60;

const std::string kCrowd = R"("maxcount": 20000, "emitter": [{"name": "boxrandom", "rate": 0, "instantaneous": 20000}],
  "initializer": [{"name": "lifetimerandom", "min": 100, "max": 200}, {"name": "velocityrandom"}, {"name": "sizerandom"}], )";

using Four = float __attribute__((vector_size(16)));

struct Sprite {
  float position[3], velocity[3], colour[3], alpha, size, left, life;
};

// Moves, fades, shrinks and colours each sprite and writes its four vertices, in one go.
void HandWrittenFrame(std::vector<Sprite>& sprites, Four* out) {
  constexpr float kGravity[] = {0, -10, 0}, kEndColour[] = {1, 0.5f, 0},
                  kCorners[4][2] = {{0, 1}, {1, 1}, {1, 0}, {0, 0}};
  for (Sprite& s : sprites) {
    if ((s.left -= kStep) <= 0) continue;
    const float t = 1 - s.left / s.life;
    float colour[3];
    for (int i = 0; i < 3; ++i) {
      s.velocity[i] += kGravity[i] * kStep;
      s.position[i] += s.velocity[i] * kStep;
      colour[i] = s.colour[i] * (1 + (kEndColour[i] - 1) * t);
    }
    const float alpha = s.alpha * 2 * std::min(t, 1 - t), half = s.size * (1 - t) / 2;
    const Four place{s.position[0], s.position[1], s.position[2], 0}, look{colour[0], colour[1], colour[2], alpha};
    for (const auto& [u, v] : kCorners) {
      *out++ = place;
      *out++ = Four{u, v, 0, half};
      *out++ = look;
      *out++ = Four{};
    }
  }
}

// Births, deaths, children, ropes and trails come and go in lists that have grown.
void ExpectQuietFrames() {
  Simulation run;
  run.File("child", R"("renderer": [{"name": "ropetrail"}], "initializer": [{"name": "velocityrandom"}])");
  run.Layer(
      R"("renderer": [{"name": "rope"}, {"name": "spritetrail"}], "initializer": [], "operator": [{"name": "movement"}],
      "emitter": [{"name": "boxrandom", "rate": 30}], "children": [{"name": "child.json", "type": "eventfollow"}])");
  run.Load();
  run.Frames(600, kStep);
  side_by_side::expectNoAllocations([&] { run.Frames(600, kStep); });
}

SIDE_BY_SIDE("particles") {
  Simulation run(kCrowd + R"("renderer": [{"name": "sprite"}], "operator": [{"name": "movement", "gravity": "0 -10 0"},
      {"name": "alphafade"}, {"name": "sizechange"}, {"name": "colorchange", "endvalue": "1 0.5 0"}])");
  run.Frame(kStep);
  side_by_side::expectNoAllocations([&] { run.Frame(kStep); });
  ExpectQuietFrames();

  std::vector<Sprite> sprites;
  for (const Particle& p : run.Slots())
    sprites.push_back({{p.position[0], p.position[1]},
                       {p.velocity[0], p.velocity[1]},
                       {1, 1, 1},
                       1,
                       p.initSize,
                       static_cast<float>(p.lifetime),
                       p.initLifetime});
  std::vector<Four> vertices(sprites.size() * 16);
  side_by_side::compare([&] { run.Frame(kStep); },
                        [&] {
                          HandWrittenFrame(sprites, vertices.data());
                          side_by_side::keep(vertices);
                        },
                        201);
}

SIDE_BY_SIDE("turbulence") {
  Simulation run(kCrowd + R"("operator": [{"name": "turbulence", "mask": "1 1 1"}])");
  run.Frame(kStep);
  std::vector<Particle> theirs = run.Slots();
  side_by_side::compare([&] { run.Frame(kStep); },
                        [&] {
                          for (Particle& p : theirs) {
                            const auto [x, y, z] = (p.position * 0.01f).data;
                            p.velocity +=
                                Vector3f{stb_perlin_noise3(x, y, z, 0, 0, 0), stb_perlin_noise3(z, x, y, 0, 0, 0),
                                         stb_perlin_noise3(y, z, x, 0, 0, 0)} *
                                (kStep * (500 + 500 * p.random));
                          }
                          side_by_side::keep(theirs);
                        },
                        101);
}

}  // namespace
}  // namespace zadaradud::testing
