#pragma once

#include <cstddef>
#include <nlohmann/json_fwd.hpp>

namespace zadaradud {

struct EntryPlan;
struct ParseContext;

// Builds the layer of a text object, with its first glyphs. False when it can't be drawn.
bool LoadTextEntry(ParseContext& ctx, std::size_t index, const nlohmann::json& object, const EntryPlan& plan);

}  // namespace zadaradud
