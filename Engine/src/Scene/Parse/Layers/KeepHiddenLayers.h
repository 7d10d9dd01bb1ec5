#pragma once

#include <vector>

#include "Scene/Parse/Layers/EntryPlan.h"

namespace zadaradud {

struct LazyBuildSource;
struct ParseContext;

// Leaves with the runtime context what it takes to build the layers that only stand in, once a script asks for them.
void KeepHiddenLayers(const ParseContext& ctx, const std::vector<EntryPlan>& plans, const LazyBuildSource& source);

}  // namespace zadaradud
