#include "Scene/MetalRender/Shortcuts/HiddenWork.h"

#include <algorithm>

#include "Scene/TargetNames.h"

namespace zadaradud::metal {
namespace {

// A single picture that is neither shown, nor kept, nor known under another name.
bool IsScratch(const PassList& list, const ScenePassDescription& pass) {
  const TargetFacts* const facts = list.facts(pass.target);
  return facts && pass.target != list.output && facts->plain() && !facts->pinned && !facts->aliased &&
         !facts->multisampled && !facts->hasDepth && !pass.generateMipmaps;
}

bool Trades(const FeedbackSwap& swap, std::string_view name) { return swap.source == name || swap.destination == name; }

bool MayLeaveOutClear(const PassList& list, const TradePlan& trades, const ScenePassDescription& clear) {
  const auto traded = [&](const FeedbackSwap& swap) { return Trades(swap, clear.target); };
  const auto copiesInto = [&](const ScenePassDescription& pass) {
    return pass.kind == MetalPassKind::Copy && pass.enabled && pass.target == clear.target;
  };
  return IsScratch(list, clear) && std::ranges::none_of(trades.swaps, traded) &&
         std::ranges::none_of(list.graph.passes, copiesInto);
}

bool MayLeaveOutCopy(const PassList& list, const TradePlan& trades, std::size_t pass) {
  const ScenePassDescription& copy = list.graph.passes[pass];
  if (!list.copies(pass) || !IsScratch(list, copy)) return false;
  if (list.facts(copy.target)->persistent || copy.target.starts_with(kLayerCompositePrefix)) return false;
  return std::ranges::none_of(trades.swaps, [&](const FeedbackSwap& swap) {
    return swap.pass == pass ? swap.copyTrade : Trades(swap, copy.target);
  });
}

}  // namespace

HiddenWork::HiddenWork(const PassList& list, const TradePlan& trades) {
  const CompiledGraph& graph = list.graph;
  if (graph.layersMove) return;
  readers_ = PlanUnreadClears(
      graph.passes, graph.order, [&](std::size_t pass) { return MayLeaveOutClear(list, trades, graph.passes[pass]); },
      [&](std::size_t pass) { return PassClears(graph, pass); });
  PassReaders ofCopies = PlanUnreadCopies(graph.passes, graph.order,
                                          [&](std::size_t pass) { return MayLeaveOutCopy(list, trades, pass); });
  for (std::size_t pass = 0; pass < ofCopies.size(); ++pass)
    if (ofCopies[pass]) readers_[pass] = std::move(ofCopies[pass]);
}

bool HiddenWork::unread(std::size_t pass, std::span<const PassOutcome> outcomes) const {
  if (pass >= readers_.size() || !readers_[pass]) return false;
  return std::ranges::none_of(*readers_[pass],
                              [&](std::size_t reader) { return outcomes[reader].draws && !outcomes[reader].kept; });
}

}  // namespace zadaradud::metal
