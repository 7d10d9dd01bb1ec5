// An object that emits particles, with its particle file.
#pragma once

#include <nlohmann/json_fwd.hpp>
#include <string>

#include "Scene/Parse/wpscene/Particle.h"
#include "Scene/Parse/wpscene/ParticleInstanceoverride.h"
#include "Scene/Parse/wpscene/WPMiscObjectBase.h"

namespace zadaradud::wpscene {

struct WPParticleObject : WPObjectMembers {
  bool originBound = false;  // to a user property or a script
  bool visibleBound = false;
  std::string particle;  // the path of its file
  Particle particleFile;
  ParticleInstanceoverride instanceoverride;

  // False when the particle file can't be used; the log says why, and the object's own members are read all the same.
  bool FromJson(const nlohmann::json& json, const fs::VFS& vfs);
};

}  // namespace zadaradud::wpscene
