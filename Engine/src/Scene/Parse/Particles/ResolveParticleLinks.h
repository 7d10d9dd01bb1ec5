#pragma once

#include <nlohmann/json_fwd.hpp>

namespace zadaradud {

struct ParseContext;
struct ParticleLayerLinks;

// Fills a sub-system's links from its object's "dependencies", once all layers exist. One that names no layer is logged
// and stays empty.
void ResolveParticleLinks(ParseContext& ctx, const nlohmann::json& dependencies, ParticleLayerLinks& links);

}  // namespace zadaradud
