// The scene node of an object, with all that objects of every kind have in common: its place, its names, what moves and
// shows it. Every builder gets its layer here.
#pragma once

#include <cstddef>
#include <nlohmann/json_fwd.hpp>

namespace zadaradud {

struct EntryPlan;
struct ParseContext;
struct ParsedLayer;

// Makes the layer, or takes the one that was made for the object already; the reference lives as long as the context.
// `index` is the object's place in the document. With animateTransforms keyframes move it, too.
ParsedLayer& AddLayer(ParseContext& ctx, std::size_t index, const nlohmann::json& object, const EntryPlan& plan,
                      bool animateTransforms = true);

// The node and its names, which nothing moves or shows yet.
ParsedLayer& AddStandIn(ParseContext& ctx, std::size_t index, const nlohmann::json& object, const EntryPlan& plan);

}  // namespace zadaradud
