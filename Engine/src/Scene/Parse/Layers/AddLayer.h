// The scene node of an object, with all that objects of every kind have in common: its place, its names, what moves and
// shows it. Every builder gets its layer here.
#pragma once

#include <cstddef>
#include <nlohmann/json_fwd.hpp>

namespace zadaradud {

struct EntryPlan;
struct ParseContext;
struct ParsedLayer;

// Makes the layer; the reference lives as long as the context. `index` is the object's place in the document.
// With animateTransforms keyframes move it too; nodeOnly marks a layer that no builder of pictures, texts or models
// fills.
ParsedLayer& AddLayer(ParseContext& ctx, std::size_t index, const nlohmann::json& object, const EntryPlan& plan,
                      bool animateTransforms, bool nodeOnly);

// For the builders of pictures, texts, models and particles: the layer that was made for the object already, or a new
// one.
ParsedLayer& TypedLayer(ParseContext& ctx, std::size_t index, const nlohmann::json& object, const EntryPlan& plan);

}  // namespace zadaradud
