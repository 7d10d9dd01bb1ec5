#pragma once

#include <cstdint>

#include "Scene/MetalRender/Passes/CompiledGraph.h"
#include "Scene/RenderGraph/DemandReasons.h"

namespace zadaradud {
class Scene;
}

namespace zadaradud::metal {

// What the picture of a draw depends on that can change by itself, as bits of shader_input.
std::uint32_t DrawDemandReasons(const Scene& scene, const ScenePassDescription& pass, const PreparedPass& prepared);
// How many more frames it takes until every pass shows a change, since some show what later ones drew. 10 at most.
std::uint32_t CountFramesUntilSettled(const CompiledGraph& graph);

}  // namespace zadaradud::metal
