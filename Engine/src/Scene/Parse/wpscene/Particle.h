// A particle file: what emits particles, what happens to them, how they are drawn, and the files of their children.
#pragma once

#include <array>
#include <cstdint>
#include <nlohmann/json.hpp>
#include <string>
#include <vector>

#include "Scene/Parse/wpscene/Emitter.h"
#include "Scene/Parse/wpscene/ParticleRender.h"
#include "Scene/Parse/wpscene/WPMaterial.h"

namespace zadaradud::fs {
class VFS;
}

namespace zadaradud::wpscene {

struct ParticleChild;

struct ParticleControlpoint {
  std::uint32_t flags = 0;
  std::array<float, 3> offset{};
  std::array<float, 3> angles{};  // radians
  bool hasAngles = false;
  std::uint32_t parentcontrolpoint = 0;

  void FromJson(const nlohmann::json& json);
};

// How far the children of one object may still be followed: a file can name itself.
struct ParticleChildBudget {
  int levels = 8;
  int files = 1024;
};

struct Particle {
  std::vector<Emitter> emitter;
  std::vector<nlohmann::json> initializer;  // as written, like the operators
  std::vector<nlohmann::json> operator_;
  std::vector<ParticleRender> renderer;
  std::vector<ParticleControlpoint> controlpoint;
  WPMaterial material;
  std::vector<ParticleChild> children;
  std::string animationmode;
  float sequencemultiplier = 1;
  std::uint32_t maxcount = 0;
  float starttime = 0;  // seconds that have passed when it is first seen
  std::uint32_t flags = 0;

  // False when the file can't be used; children that can't are left out.
  bool FromJson(const nlohmann::json& json, const fs::VFS& vfs, ParticleChildBudget& budget);
};

struct ParticleChild {
  std::string type = "static";
  std::string name;  // its file
  std::int32_t maxcount = 10;
  std::uint32_t flags = 0;
  std::int32_t controlpointstartindex = 0;
  float probability = 1;
  std::array<float, 3> angles{};
  std::array<float, 3> origin{};
  std::array<float, 3> scale{1, 1, 1};
  Particle particle;

  bool FromJson(const nlohmann::json& json, const fs::VFS& vfs, ParticleChildBudget& budget);
};

}  // namespace zadaradud::wpscene
