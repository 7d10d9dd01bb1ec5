#include "Scene/MetalRender/Shortcuts/FrameShortcuts.h"

#include <algorithm>
#include <unordered_map>

#include "Scene/MetalRender/Passes/PassEncoder.h"
#include "Scene/MetalRender/Passes/WholeTextures.h"
#include "Scene/MetalRender/Shortcuts/TargetSharing.h"
#include "Scene/RenderGraph/SceneOptimization.h"
#include "Scene/ShownTarget.h"

namespace zadaradud::metal {

const render::CopyAliases& FrameShortcuts::planCopyElision(const Scene& scene) {
  release();
  optimizing_ = render::SceneOptimizationEnabled();
  if (optimizing_) elided_ = PlanElidedCopies(scene, graph_);
  elided_.passes.resize(graph_.passes.size());
  render::RecordElidedCopies(
      static_cast<std::uint64_t>(std::count(elided_.passes.begin(), elided_.passes.end(), true)));
  return elided_.aliases;
}

void FrameShortcuts::planTargets(Scene& scene) { planFrames(scene, switches_.targetSharing); }

void FrameShortcuts::planFrames(Scene& scene, bool shareTextures) {
  PassList list = listPasses(scene);
  kept_.compile(scene, elided_.aliases, list, optimizing_);
  if (shareTextures) shareTargetImages(list);
  if (optimizing_) trades_.adopt(planTrades(list));
  targets_.bindPasses(scene, graph_);
  planned_ = true;
}

PassList FrameShortcuts::listPasses(const Scene& scene) const {
  const std::string_view shown = render::ResolveCopyAliasKey(elided_.aliases, ShownTargetOf(scene));
  PassList list{graph_, std::string(shown), {}, elided_.passes};
  std::unordered_map<const gpu::Texture*, std::size_t> names;
  for (const auto& [name, texture] : targets_.all()) ++names[texture.get()];
  for (const auto& [name, texture] : targets_.all()) {
    const SceneRenderTarget* const record = Find(scene.renderTargets, name);
    list.targets[name] = {.shape = texture->desc(),
                          .persistent = record && record->persistent,
                          .alone = names[texture.get()] == 1,
                          .multisampled = targets_.multisampled(name) != nullptr,
                          .hasDepth = targets_.depth(name, 1) || targets_.depth(name, 2)};
  }
  for (const auto& [destination, source] : elided_.aliases) {
    for (const std::string& name : {destination, source})
      if (TargetFacts* const facts = Find(list.targets, name)) facts->aliased = true;
  }
  return list;
}

void FrameShortcuts::shareTargetImages(PassList& list) {
  for (const auto& [guest, host] : PlanTargetSharing(list)) {
    targets_.place(guest) = targets_.texture(host);
    list.targets[guest].alone = list.targets[host].alone = false;
  }
}

TradePlan FrameShortcuts::planTrades(const PassList& list) const {
  TradePlan plan;
  if (!switches_.feedbackCopies) PlanFeedbackSwaps(list, plan);
  if (switches_.targetSharing) PlanPooledTrades(list, plan);
  if (switches_.copyTrades) PlanCopyTrades(list, plan);
  return plan;
}

void FrameShortcuts::release() {
  planned_ = false;
  elided_ = {};
  kept_.release();
  trades_.release();
}

bool FrameShortcuts::switchWasTurned() const { return !planned_ || optimizing_ != render::SceneOptimizationEnabled(); }

// Targets that share a texture go on doing so, and none begins to.
bool FrameShortcuts::applySceneOptimizationSetting(Scene& scene, std::string& error) {
  if (!settle(error) || !targets_.reallocate(scene, planCopyElision(scene), error)) return false;
  planFrames(scene, false);
  return true;
}

void FrameShortcuts::followOrder() {
  kept_.followOrder();
  trades_.followOrder();
}

bool FrameShortcuts::settle(std::string& error) {
  const std::vector<TextureTrades::Copy> copies = trades_.unsettled();
  if (copies.empty()) return true;
  const auto commands = gpu_.queue->commandBuffer();
  if (!commands) {
    error = "a Metal command buffer could not be created";
    return false;
  }
  for (const auto& [from, to] : copies) {
    if (EncodeCopy(*commands, from, to, "settle copy trade")) continue;
    error = "an effect image could not be copied";
    return false;
  }
  commands->commit();
  trades_.settled();
  return true;
}

void FrameShortcuts::holdTargetsForRebuild() {
  // Better to begin anew than to go on with pictures of other frames.
  if (std::string error; !settle(error)) return targets_.releaseHeld();
  targets_.holdForRebuild();
  for (const FeedbackSwap& swap : trades_.plan().swaps)
    if (!swap.writerThisFrame && !swap.settleNeeded) targets_.releaseHeld(swap.source);
}

bool FrameShortcuts::beginFrame(std::size_t frameSlot, FrameWork& work) {
  const std::byte* const uniforms = graph_.uniforms[frameSlot]->contents();
  outcomes_.resize(graph_.passes.size());
  for (std::size_t i = 0; i < outcomes_.size(); ++i) outcomes_[i] = judge(i, uniforms, work);
  const bool differs = kept_.planStaticSkips(uniforms, outcomes_, work);
  if (differs) trades_.beginFrame(outcomes_);
  return differs;
}

PassOutcome FrameShortcuts::judge(std::size_t i, const std::byte* uniforms, FrameWork& work) {
  const ScenePassDescription& pass = graph_.passes[i];
  PreparedPass& prepared = graph_.prepared[i];
  PassOutcome outcome{.clears = PassClears(graph_, i), .draws = PassDraws(graph_, i)};
  const SceneTargets::PassAttachments bound = targets_.attachments(i);
  if (!outcome.draws || !bound.target || pass.sampleCount > 1 || prepared.drawsVideoPlanes) return outcome;

  const gpu::TextureDesc& target = bound.target->desc();
  const std::span block(uniforms + prepared.uniformOffset, prepared.uniformLength);
  const bool leavesNoTrace = (prepared.noopProof && prepared.noopProof->holds(target, block)) ||
                             (prepared.quad && prepared.quad->misses(block));
  if (switches_.skipNoopDraws && leavesNoTrace) {
    outcome.draws = false;
    ++work.noopDraws;
  } else if (switches_.overwriteLoadElision && prepared.overwriteProof) {
    const bool wholeTarget =
        std::cmp_equal(pass.targetWidth, target.width) && std::cmp_equal(pass.targetHeight, target.height);
    outcome.overwrites = wholeTarget && !bound.readsItself && (!bound.depth || pass.keepsSharedDepth) &&
                         prepared.overwriteProof->holds(target, block);
  }
  return outcome;
}

void FrameShortcuts::keepFrame() { trades_.keepFrame(); }

void FrameShortcuts::undoFrame() {
  trades_.undoFrame();
  invalidate();
}

}  // namespace zadaradud::metal
