#pragma once

#include <cstddef>
#include <nlohmann/json_fwd.hpp>

namespace zadaradud {

struct EntryPlan;
struct ParseContext;

// Builds the layer of a particle object. False when its file or a material can't be used; no node is made then.
bool LoadParticleEntry(ParseContext& ctx, std::size_t index, const nlohmann::json& object, const EntryPlan& plan);

// Once the layers are linked: gives those with a start time their past.
void PrewarmParticles(ParseContext& ctx);

}  // namespace zadaradud
