#include "Scene/MetalRender/Passes/AttachmentStores.h"

#include "Scene/MetalRender/Targets/SceneTargets.h"

namespace zadaradud::metal {

void AttachmentStores::plan(const CompiledGraph& graph, const SceneTargets& targets) {
  depthLastUse_.clear();
  depthAlwaysStored_.clear();
  multisampledLastUse_.clear();

  for (std::size_t step = 0; step < graph.passes.size(); ++step) {
    const std::size_t i = graph.passAt(step);
    const ScenePassDescription& pass = graph.passes[i];
    const gpu::Texture* depth = targets.attachments(i).depth.get();
    if (depth && !pass.keepsSharedDepth) depthLastUse_[depth] = step;

    if (pass.sampleCount < 2 || pass.depthOnly) continue;
    const gpu::Texture* colour = targets.multisampled(pass.target).get();
    if (!colour) continue;
    const auto [use, first] = multisampledLastUse_.try_emplace(colour);
    use->second.step = step;
    if (first) {
      const bool startsAnew = pass.loadAction == gpu::Load::Clear && !pass.conditional;
      const bool mayNotRun = i < graph.prepared.size() && graph.prepared[i].skipsUnproducedSlot;
      use->second.keep = !startsAnew || mayNotRun;
    }
  }

  for (const auto& [texture, step] : depthLastUse_) {
    if (targets.owns(texture)) depthAlwaysStored_.insert(texture);
  }
}

bool AttachmentStores::depthNeededAfter(const gpu::Texture* texture, std::size_t step) const {
  const auto use = depthLastUse_.find(texture);
  return use == depthLastUse_.end() || depthAlwaysStored_.contains(texture) || step < use->second;
}

bool AttachmentStores::multisampledNeededAfter(const gpu::Texture* texture, std::size_t step) const {
  const auto use = multisampledLastUse_.find(texture);
  return use == multisampledLastUse_.end() || step < use->second.step || use->second.keep;
}

}  // namespace zadaradud::metal
