#pragma once

#include <cstdint>

#include "Scene/MetalRender/Targets/SceneTargets.h"

namespace zadaradud::metal {

// What the pictures of a compiled graph depend on that can change by itself, as bits of shader_input. Without any, the
// scene can rest.
std::uint32_t ComputeDemandReasons(const Scene& scene, const CompiledGraph& graph, const SceneTargets& targets);
// How many more frames it takes until every pass shows a change, since some show what later ones drew. 10 at most.
std::uint32_t CountFramesUntilSettled(const CompiledGraph& graph);
// The same as the first for one draw.
std::uint32_t DrawDemandReasons(const Scene& scene, const ScenePassDescription& pass, const PreparedPass& prepared);

}  // namespace zadaradud::metal
