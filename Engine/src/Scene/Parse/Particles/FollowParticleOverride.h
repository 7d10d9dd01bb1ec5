#pragma once

#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <string>

#include "Scene/Parse/wpscene/ParticleInstanceoverride.h"

namespace zadaradud {

struct ParseContext;

// The layer's own record of what it changes about its particle file. Numbers that are not finite are left out.
std::shared_ptr<wpscene::ParticleInstanceoverride> MakeLayerOverride(const wpscene::ParticleInstanceoverride& read,
                                                                     bool hdr);

// Keeps the record up to date with what drives the members of the object's "instanceoverride"; every change wakes the
// particles.
void FollowParticleOverride(ParseContext& ctx, const nlohmann::json& object,
                            const std::shared_ptr<wpscene::ParticleInstanceoverride>& record, const std::string& layer);

}  // namespace zadaradud
