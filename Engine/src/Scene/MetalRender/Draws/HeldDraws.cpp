#include "Scene/MetalRender/Draws/HeldDraws.h"

#include <algorithm>
#include <utility>

namespace zadaradud::metal {

HeldDraws::Key HeldDraws::KeyOf(const ScenePassDescription& description) {
  return {reinterpret_cast<std::uintptr_t>(description.node), description.submeshIndex, description.materialIndex};
}

void HeldDraws::hold(CompiledGraph& graph) {
  draws_.clear();
  for (std::size_t i = 0; i < graph.prepared.size(); ++i) {
    PreparedPass& pass = graph.prepared[i];
    if (!pass.geometry) continue;
    Draw& draw = draws_.emplace_back(KeyOf(graph.passes[i]), std::move(pass.reflection), std::move(pass.uniformSlots));
    if (pass.geometry->contentHash) draw.geometry = std::move(pass.geometry);
  }
  std::ranges::sort(draws_, {}, &Draw::key);
}

void HeldDraws::handOn(const ScenePassDescription& description, std::optional<std::uint64_t> geometryHash,
                       PreparedPass& pass) {
  // A mesh may be drawn several times, into a composite or into each face of a shadow.
  const auto same = std::ranges::equal_range(draws_, KeyOf(description), {}, &Draw::key);
  const auto draw = std::ranges::partition_point(same, [](const Draw& each) { return !each.reflection; });
  if (draw == same.end()) return;
  if (std::exchange(draw->reflection, nullptr) == pass.reflection) pass.uniformSlots = std::move(draw->uniformSlots);
  std::shared_ptr<DrawGeometry> geometry = std::move(draw->geometry);
  if (geometry && geometry->contentHash == geometryHash) pass.geometry = std::move(geometry);
}

}  // namespace zadaradud::metal
