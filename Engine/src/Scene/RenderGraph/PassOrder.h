#pragma once

#include <cstddef>
#include <vector>

namespace zadaradud::rg {

class RenderGraph;

// The ids of all passes that run, first to last, so that every dependency is kept and passes that draw into the same
// target stand next to each other where the dependencies allow: the renderer encodes such a run as one render pass.
// Independent passes keep the order in which they were created.
std::vector<std::size_t> orderPasses(const RenderGraph& graph);

}  // namespace zadaradud::rg
