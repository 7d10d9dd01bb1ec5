#pragma once

#include <memory>

#include "Scene/MetalRender/SceneTargets.h"

namespace zadaradud::metal {

// Sorts the layers of a scene by depth while it runs, and decides anew what each pass does to its target's old content.
// On the render thread. Writes `order` and `steps` of the graph, and into its passes and their pipelines.
class DrawOrder {
 public:
  DrawOrder();
  ~DrawOrder();

  void compile(Scene& scene, CompiledGraph& graph, const SceneTargets& targets);
  // Before every frame. True when passes changed places: whoever planned with their order must plan again.
  bool refresh(Scene& scene, CompiledGraph& graph, const SceneTargets& targets);
  void release();

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace zadaradud::metal
