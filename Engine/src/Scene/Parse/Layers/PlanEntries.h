// Decides, before anything is built, what becomes of each object of a scene's document: its kind, whether it is built
// in full or only stands in, and the name by which scripts and bindings know its layer.
#pragma once

#include <cstdint>
#include <nlohmann/json_fwd.hpp>
#include <unordered_set>
#include <vector>

#include "Scene/Parse/Layers/EntryPlan.h"

namespace zadaradud {

// 0 for an object without one, and for what is no whole number.
std::int32_t EntryId(const nlohmann::json& object);

EntryKind ClassifyEntry(const nlohmann::json& object);

// Shows what lies behind it, for its effects.
bool IsComposeLayer(const nlohmann::json& object);

// Hidden for good: no user property or script can show it.
bool StaticallyHidden(const nlohmann::json& object);

// Who needs a layer from the start although it is hidden.
struct LayerDemand {
  std::unordered_set<std::int32_t> dependencyIds;  // particles come from it or collide with it
  bool reflectionDeclared = false;                 // some material mirrors the scene's models
  bool scripted = false;                           // some setting has a script
};

// One plan per object, in the document's order.
std::vector<EntryPlan> PlanEntries(const nlohmann::json& objects, const LayerDemand& demand);

}  // namespace zadaradud
