#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "Scene/MetalRender/Passes/CompiledGraph.h"
#include "Scene/MetalRender/Targets/SceneTargets.h"
#include "Utils/Linalg.h"

namespace zadaradud::metal {

// Sorts the layers of a scene by depth while it runs, and decides anew what each pass does to its target's old content.
// On the render thread. Writes `order` and `steps` of the graph, and into its passes and their pipelines.
class DrawOrder {
 public:
  void compile(Scene& scene, CompiledGraph& graph, const SceneTargets& targets);
  // Before every frame. True when passes changed places: whoever planned with their order must plan again.
  bool refresh(Scene& scene, CompiledGraph& graph, const SceneTargets& targets);
  void release() { *this = {}; }

 private:
  // A layer whose passes move with it.
  struct Layer {
    SceneNode* node = nullptr;  // alive as long as the compiled scene
    std::size_t place = 0;      // among layers that are not sorted by depth
    std::size_t number = 0;     // of its entries below; stays the same
    float depth = 0;            // when it was last sorted; not a number before that
    bool sortedByDepth = false;
    bool holdsHiddenMesh = false;  // something in it would be drawn if it were visible
  };

  // The passes of all layers in one view, and the steps that they share out among themselves.
  struct View {
    std::vector<std::vector<std::size_t>> passes;  // by layer number
    std::vector<std::size_t> steps;
  };

  void collectLayers(Scene& scene);
  void collectPasses(const Scene& scene, const CompiledGraph& graph);
  void noteHiddenMeshes(const Scene& scene);
  bool measureDepths(const Scene& scene);
  void sortLayers();
  bool placePasses(const View& view, CompiledGraph& graph) const;
  void rewriteSceneOrder(Scene& scene) const;
  bool outputIsLoadedFirst(const CompiledGraph& graph, std::string_view output) const;

  std::vector<Layer> layers_;  // in drawing order
  std::vector<Layer> merged_;  // room for sorting
  View main_, reflection_;
  std::vector<std::size_t> listPlaces_;              // by layer number: its first place in the scene's own list
  std::vector<std::weak_ptr<SceneNode>> listNodes_;  // and what stands there
  std::vector<std::size_t> numbers_;                 // of the layers when they were last placed
  Vector3f direction_;                               // of the view when they were last measured
  bool measured_ = false;
  bool outputLoadsOnFirstDraw_ = false;
};

}  // namespace zadaradud::metal
