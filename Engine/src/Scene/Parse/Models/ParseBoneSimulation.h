#pragma once

#include <string_view>

#include "Scene/Puppet/BoneSimulation.h"

namespace zadaradud {

// Reads the settings that a model's file has for a bone, a small JSON document. False, with the defaults, for a text
// that neither makes the bone swing nor says anything of inverse kinematics.
bool ParseBoneSimulation(std::string_view text, BoneSimulation& simulation);

}  // namespace zadaradud
