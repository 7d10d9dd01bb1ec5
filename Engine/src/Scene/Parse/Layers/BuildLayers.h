#pragma once

#include <cstddef>
#include <functional>
#include <nlohmann/json_fwd.hpp>
#include <vector>

#include "Scene/Parse/Layers/EntryPlan.h"

namespace zadaradud {

namespace wpscene {
struct WPSceneGeneral;
}
struct ParseContext;

// Builds the layers of the scene's objects in the document's order. Hidden ones that nobody needs so far only stand in,
// and keep that mode in their plans.
void BuildLayers(ParseContext& ctx, const wpscene::WPSceneGeneral& general, std::vector<EntryPlan>& plans);

// One of them. An object that can't be built costs only itself: the log names it, and what it has registered already
// stays.
void BuildLayer(ParseContext& ctx, const wpscene::WPSceneGeneral& general, std::size_t index,
                const nlohmann::json& object, const EntryPlan& plan);

// Does what layers have queued, and empties the queue. Work that fails is its layer's loss alone.
void RunQueued(std::vector<std::function<void()>>& queue);

// The builders of the kinds that need little. False when the object can't be built.
bool LoadLightEntry(ParseContext& ctx, std::size_t index, const nlohmann::json& object, const EntryPlan& plan);
bool LoadCameraEntry(ParseContext& ctx, std::size_t index, const nlohmann::json& object, const EntryPlan& plan,
                     const wpscene::WPSceneGeneral& general);

// Gives the layer just made for a shape the quad that its last visible effect draws, if it has one.
void AddShapeQuad(ParseContext& ctx, const nlohmann::json& object, const EntryPlan& plan);

}  // namespace zadaradud
