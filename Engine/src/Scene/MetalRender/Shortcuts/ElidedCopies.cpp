#include "Scene/MetalRender/Shortcuts/ElidedCopies.h"

#include <algorithm>

#include "Scene/MetalRender/Shortcuts/PassList.h"
#include "Scene/ShownTarget.h"

namespace zadaradud::metal {
namespace {

using Kind = render::ElisionPassDesc::Kind;

// Never for depth, which passes write without naming it.
bool EndsAgree(const Scene& scene, const ScenePassDescription& copy) {
  const SceneRenderTarget* const from = Find(scene.renderTargets, copy.source);
  const SceneRenderTarget* const to = Find(scene.renderTargets, copy.target);
  return from && to && copy.sourceWidth == copy.targetWidth && copy.sourceHeight == copy.targetHeight &&
         std::max(from->mipLevels, 1u) == std::max(to->mipLevels, 1u) && from->format == to->format &&
         from->format != TextureFormat::Depth32f;
}

render::ElisionPassDesc Describe(const Scene& scene, const ScenePassDescription& pass) {
  if (pass.kind == MetalPassKind::Copy)
    return {Kind::Copy, pass.target, {pass.source}, EndsAgree(scene, pass), pass.generateMipmaps};
  return {pass.kind == MetalPassKind::Clear ? Kind::Clear : Kind::Draw, pass.target, pass.textures};
}

}  // namespace

ElidedCopies PlanElidedCopies(const Scene& scene, const CompiledGraph& graph) {
  ElidedCopies elided{std::vector<bool>(graph.passes.size()), {}};
  if (std::ranges::count(graph.passes, MetalPassKind::Copy, &ScenePassDescription::kind) == 0) return elided;

  std::vector<render::ElisionPassDesc> steps;
  for (std::size_t step = 0; step < graph.passes.size(); ++step)
    steps.push_back(Describe(scene, graph.passes[graph.passAt(step)]));
  steps.push_back({Kind::Output, {}, {std::string(ShownTargetOf(scene))}});
  const std::vector<render::CopyPlan> plans = render::PlanCopyElision(steps);

  for (std::size_t step = 0; step < graph.passes.size(); ++step) {
    const ScenePassDescription& copy = graph.passes[graph.passAt(step)];
    if (plans[step] == render::CopyPlan::Keep) continue;
    if (plans[step] == render::CopyPlan::Alias) {
      if (!OwnerLocalTarget(graph, copy.source, copy) || !OwnerLocalTarget(graph, copy.target, copy)) continue;
      elided.aliases[copy.target] = copy.source;
    }
    elided.passes[graph.passAt(step)] = true;
  }
  return elided;
}

}  // namespace zadaradud::metal
