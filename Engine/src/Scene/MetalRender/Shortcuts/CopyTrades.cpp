#include <algorithm>

#include "Scene/MetalRender/Shortcuts/TradePlan.h"
#include "Scene/TargetNames.h"

namespace zadaradud::metal {
namespace {

bool IsFreeToTrade(const PassList& list, const TradePlan& plan, std::size_t pass) {
  const ScenePassDescription& copy = list.graph.passes[pass];
  if (!list.copies(pass) || !copy.enabled || copy.generateMipmaps || !EndsCanExchange(list, copy)) return false;
  if (list.facts(copy.source)->multisampled || copy.source.starts_with(kLayerCompositePrefix)) return false;
  return std::ranges::none_of(plan.swaps, [&](const FeedbackSwap& swap) {
    const bool inPool =
        swap.source == copy.source || swap.destination == copy.source || swap.destination == copy.target;
    return swap.pass == pass || (swap.pool && inPool);
  });
}

bool IsPlainWriter(const ScenePassDescription& pass, std::string_view source) {
  return pass.target == source && !Reads(pass, source) && pass.kind != MetalPassKind::Copy && pass.enabled &&
         !pass.conditional && !pass.depthOnly && pass.sampleCount <= 1;
}

// Finds the source's last reader, and its next writer if this frame has one. False when the two ends are needed side by
// side.
bool FollowThisFrame(const PassList& list, FeedbackSwap& trade) {
  const CompiledGraph& graph = list.graph;
  bool destinationTouched = false, destinationWritten = false;
  for (std::size_t step = trade.tradeSlot + 1; step < graph.passes.size(); ++step) {
    const ScenePassDescription& pass = graph.passes[graph.passAt(step)];
    const bool writes = pass.target == trade.source, reads = Reads(pass, trade.source);
    const bool touches = pass.target == trade.destination || Reads(pass, trade.destination);
    if (!pass.enabled && (writes || reads || touches)) return false;
    if (writes) {
      trade.nextWriter = graph.passAt(step);
      if (!IsPlainWriter(pass, trade.source)) return false;
      return pass.loadAction != gpu::Load::Load ||
             (pass.kind == MetalPassKind::Draw && !destinationWritten && !list.facts(trade.source)->hasDepth);
    }
    if (reads) {
      if (pass.kind == MetalPassKind::Copy || touches || destinationTouched) return false;
      trade.tradeSlot = step;
    }
    destinationTouched = destinationTouched || touches;
    destinationWritten = destinationWritten || pass.target == trade.destination;
  }
  return true;
}

// False when the source's picture is looked at before the next frame writes it.
bool FollowNextFrame(const PassList& list, FeedbackSwap& trade) {
  const CompiledGraph& graph = list.graph;
  if (trade.source == list.output) return false;
  for (std::size_t step = 0; step < graph.stepOf(trade.pass); ++step) {
    const ScenePassDescription& pass = graph.passes[graph.passAt(step)];
    if (pass.target != trade.source && !Reads(pass, trade.source)) continue;
    trade.nextWriter = graph.passAt(step);
    trade.writerThisFrame = false;
    trade.settleNeeded = !PassClears(graph, *trade.nextWriter);
    return IsPlainWriter(pass, trade.source) && (!trade.settleNeeded || IsOnlyWriter(graph, trade.pass));
  }
  return false;
}

// The picture that the source may want back has to stay with the destination until then.
bool IsDisturbed(const CompiledGraph& graph, const FeedbackSwap& trade, const std::vector<FeedbackSwap>& all) {
  if (!trade.copyTrade) return false;
  const bool writerLoads = trade.writerThisFrame && graph.passes[*trade.nextWriter].loadAction == gpu::Load::Load;
  return (trade.settleNeeded || writerLoads) && std::ranges::any_of(all, [&](const FeedbackSwap& other) {
           return other.pass != trade.pass &&
                  (other.source == trade.destination || other.destination == trade.destination);
         });
}

}  // namespace

void PlanCopyTrades(const PassList& list, TradePlan& plan) {
  const CompiledGraph& graph = list.graph;
  if (graph.layersMove) return;
  for (std::size_t i = 0; i < graph.passes.size(); ++i) {
    if (!IsFreeToTrade(list, plan, i)) continue;
    FeedbackSwap trade{.pass = i,
                       .source = graph.passes[i].source,
                       .destination = graph.passes[i].target,
                       .copyTrade = true,
                       .tradeSlot = graph.stepOf(i)};
    if (FollowThisFrame(list, trade) && (trade.nextWriter || FollowNextFrame(list, trade)))
      plan.swaps.push_back(std::move(trade));
  }
  const std::vector<FeedbackSwap> all = plan.swaps;
  std::erase_if(plan.swaps, [&](const FeedbackSwap& trade) { return IsDisturbed(graph, trade, all); });
}

}  // namespace zadaradud::metal
