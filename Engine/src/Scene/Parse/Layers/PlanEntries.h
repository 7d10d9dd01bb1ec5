// Decides, before anything is built, what becomes of each object of a scene's document: its kind, whether it is built
// in full, as a bare node for its children or not at all, and the name by which scripts and bindings know its layer.
#pragma once

#include <cstdint>
#include <nlohmann/json_fwd.hpp>
#include <unordered_set>
#include <vector>

#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/Layers/ScriptLiterals.h"

namespace zadaradud {

// 0 for an object without one, and for what is no whole number.
std::int32_t EntryId(const nlohmann::json& object);

EntryKind ClassifyEntry(const nlohmann::json& object);

// Shows what lies behind it, for its effects. Scripts copy such layers, or fill them with others.
bool IsComposeLayer(const nlohmann::json& object);

// Hidden for good: no user property or script can show it.
bool StaticallyHidden(const nlohmann::json& object);

// Who needs a layer although it is hidden.
struct LayerDemand {
  std::unordered_set<std::int32_t> dependencyIds;  // particles come from it or collide with it
  std::unordered_set<std::int32_t> reachableIds;   // a layer that may be seen shows it
  bool reflectionDeclared = false;                 // some material mirrors the scene's models
  ScriptLiteralSet scripts;
};

// Whether the object is built, so that it is seen or a script can show it.
bool MayShow(const nlohmann::json& object, const LayerDemand& demand);

// One plan per object, in the document's order.
std::vector<EntryPlan> PlanEntries(const nlohmann::json& objects, const LayerDemand& demand);

}  // namespace zadaradud
