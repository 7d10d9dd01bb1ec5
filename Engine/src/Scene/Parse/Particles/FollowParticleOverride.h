#pragma once

#include <functional>
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <string>

#include "Scene/Parse/wpscene/ParticleInstanceoverride.h"

namespace zadaradud {

struct ParseContext;

// The layer's own record of what it changes about its particle file. Numbers that are not finite are left out.
std::shared_ptr<wpscene::ParticleInstanceoverride> MakeLayerOverride(const wpscene::ParticleInstanceoverride& read,
                                                                     bool hdr);

// Keeps the record up to date with the user properties and scripts that the object's "instanceoverride" names; every
// change wakes the particles. The result brings in its keyframes, and is empty when there are none.
std::function<void()> FollowParticleOverride(ParseContext& ctx, const nlohmann::json& object,
                                             const std::shared_ptr<wpscene::ParticleInstanceoverride>& record,
                                             const std::string& layer);

}  // namespace zadaradud
