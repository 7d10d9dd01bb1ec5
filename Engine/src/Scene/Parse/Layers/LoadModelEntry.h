#pragma once

#include <cstddef>
#include <nlohmann/json_fwd.hpp>

namespace zadaradud {

struct EntryPlan;
struct ParseContext;

// Builds the layer of an object that shows a solid model. False when it can't; the log says why. A mesh whose material
// doesn't load is left out, and the others show.
bool LoadModelEntry(ParseContext& ctx, std::size_t index, const nlohmann::json& object, const EntryPlan& plan);

}  // namespace zadaradud
