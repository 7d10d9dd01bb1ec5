#pragma once

#include <compare>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "Scene/MetalRender/Passes/CompiledGraph.h"

namespace zadaradud::metal {

// What is dear about the draws of one graph, held for the next: a script that makes or destroys a layer leaves all
// others as they were. Nobody tells what has changed. Each thing is handed on only where it equals what would be made
// anew, so it does no harm when a node has gone and another has its address.
class HeldDraws {
 public:
  // Takes from a graph that is about to be released, in place of all that was held.
  void hold(CompiledGraph& graph);
  void release() { draws_.clear(); }

  // Gives the pass, which knows its program, what still holds of the same draw in the last graph: where its uniforms
  // lie, and its geometry when that was made of the same bytes (`StaticGeometryHash`; none for any other).
  void handOn(const ScenePassDescription& description, std::optional<std::uint64_t> geometryHash, PreparedPass& pass);

 private:
  struct Key {
    std::uintptr_t node;
    std::size_t submesh;
    std::uint32_t material;
    auto operator<=>(const Key&) const = default;
  };
  static Key KeyOf(const ScenePassDescription& description);

  struct Draw {
    Key key;
    std::shared_ptr<const MetalShaderReflection> reflection;  // null once it was handed on
    std::vector<UniformWriteSlot> uniformSlots;
    std::shared_ptr<DrawGeometry> geometry;
  };
  std::vector<Draw> draws_;  // by key
};

}  // namespace zadaradud::metal
