#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "Scene/MetalRender/Draws/PreparedPass.h"
#include "Scene/MetalRender/Passes/ScenePassDescription.h"

namespace zadaradud::metal {

// What a scene's render graph was compiled to: the passes of a frame and all that they need. Plain values, used on the
// render thread alone. Passes are numbered by their place in `passes`, whatever order they run in.
struct CompiledGraph {
  std::vector<ScenePassDescription> passes;
  std::vector<PreparedPass> prepared;  // as many, or none yet

  // The passes as they run: order[step] is a pass, and steps[pass] its step. Both empty when they run as listed.
  std::vector<std::size_t> order;
  std::vector<std::size_t> steps;
  std::size_t passAt(std::size_t step) const { return order.empty() ? step : order[step]; }
  std::size_t stepOf(std::size_t pass) const { return steps.empty() ? pass : steps[pass]; }
  bool layersMove = false;  // they are sorted while the scene runs, so the order may change with any frame

  PerFrameSlot<gpu::Buffer> uniforms;  // all draws' blocks
  std::uint32_t framesUntilSettled = 0;

  // The two long lists keep their room: megabytes that are fresh from the system cost more than filling them does.
  void clear() {
    passes.clear();
    prepared.clear();
    *this = {.passes = std::move(passes), .prepared = std::move(prepared)};
  }
};

}  // namespace zadaradud::metal
