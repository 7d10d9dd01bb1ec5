#pragma once

#include <vector>

#include "Scene/MetalRender/Passes/CompiledGraph.h"
#include "Scene/RenderGraph/CopyElision.h"

namespace zadaradud {
class Scene;
}

namespace zadaradud::metal {

// The copies of a graph that never have to run: nobody looks at them, or their source can be read in their place.
struct ElidedCopies {
  std::vector<bool> passes;  // by pass
  render::CopyAliases aliases;
};

// Before the targets get their textures: an alias needs none.
ElidedCopies PlanElidedCopies(const Scene& scene, const CompiledGraph& graph);

}  // namespace zadaradud::metal
