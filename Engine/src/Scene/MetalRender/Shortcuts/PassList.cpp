#include "Scene/MetalRender/Shortcuts/PassList.h"

#include <algorithm>

namespace zadaradud::metal {

bool Reads(const ScenePassDescription& pass, std::string_view name) {
  if (pass.kind == MetalPassKind::Copy) return pass.source == name;
  return std::ranges::find(pass.textures, name) != pass.textures.end();
}

bool PassClears(const CompiledGraph& graph, std::size_t pass) {
  const ScenePassDescription& description = graph.passes[pass];
  const bool neverRuns = pass < graph.prepared.size() && graph.prepared[pass].skipsUnproducedSlot;
  return description.enabled && description.loadAction == gpu::Load::Clear && !neverRuns;
}

bool OwnerLocalTarget(const CompiledGraph& graph, std::string_view name, const ScenePassDescription& pass) {
  if (!graph.layersMove) return true;
  return pass.owner && std::ranges::all_of(graph.passes, [&](const ScenePassDescription& other) {
           const bool together = other.owner == pass.owner && other.reflectionCamera == pass.reflectionCamera;
           return together || (other.target != name && !Reads(other, name));
         });
}

}  // namespace zadaradud::metal
