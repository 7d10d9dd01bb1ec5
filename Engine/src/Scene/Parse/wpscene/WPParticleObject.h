// An object that emits particles, with its particle file. What ends in Setting is the member as written, for live
// binding.
#pragma once

#include <array>
#include <cstdint>
#include <nlohmann/json.hpp>
#include <string>
#include <vector>

#include "Scene/Parse/wpscene/Particle.h"
#include "Scene/Parse/wpscene/ParticleInstanceoverride.h"

namespace zadaradud::wpscene {

struct WPParticleObject {
  std::int32_t id = 0;
  std::int32_t parent = -1;
  std::string name;
  std::array<float, 3> origin{};
  std::array<float, 3> scale{1, 1, 1};
  std::array<float, 3> angles{};
  std::array<float, 2> parallaxDepth{1, 1};
  bool visible = true;
  bool originBound = false;  // to a user property or a script
  bool visibleBound = false;
  nlohmann::json originSetting, scaleSetting, anglesSetting, visibleSetting;
  std::string particle;  // the path of its file
  Particle particleFile;
  ParticleInstanceoverride instanceoverride;
  std::vector<std::int32_t> dependencies;
  nlohmann::json fieldBindings;  // every member that something changes while the scene runs, by key

  // False when the particle file can't be used; the log says why, and the object's own members are read all the same.
  bool FromJson(const nlohmann::json& json, const fs::VFS& vfs);
};

}  // namespace zadaradud::wpscene
