#pragma once

#include <string>

#include "Scene/MetalRender/Passes/CompiledGraph.h"
#include "Scene/MetalRender/Targets/SceneTargets.h"

namespace zadaradud::metal {

// For passes in the order in which they run now: which of them clears its target, keeps or ignores what is there, draws
// with how many samples, and makes the smaller levels of its target anew. Conditional passes are switched on or off.
void DecideOrderedLoads(const Scene& scene, CompiledGraph& graph, const SceneTargets& targets,
                        bool outputLoadsOnFirstDraw);

}  // namespace zadaradud::metal
