#include <algorithm>
#include <map>

#include "Scene/MetalRender/Shortcuts/TradePlan.h"

namespace zadaradud::metal {
namespace {

// The draw that goes on with the copy's source, when nothing before it needs the two ends as a copy leaves them.
std::optional<std::size_t> NextWriter(const CompiledGraph& graph, std::size_t copyPass) {
  const ScenePassDescription& copy = graph.passes[copyPass];
  for (std::size_t step = graph.stepOf(copyPass) + 1; step < graph.passes.size(); ++step) {
    const ScenePassDescription& pass = graph.passes[graph.passAt(step)];
    if (pass.target == copy.target || Reads(pass, copy.source)) break;
    if (pass.target != copy.source) continue;
    const bool staysNear = !graph.layersMove || pass.owner == copy.owner;
    if (pass.kind != MetalPassKind::Draw || pass.loadAction == gpu::Load::DontCare || !staysNear) break;
    return graph.passAt(step);
  }
  return std::nullopt;
}

std::size_t LastRead(const CompiledGraph& graph, const FeedbackSwap& swap) {
  std::size_t step = graph.passes.size() - 1;
  while (step > graph.stepOf(swap.pass) && !Reads(graph.passes[graph.passAt(step)], swap.destination)) --step;
  return step;
}

// Its picture is made by the copy, and is of no use once the draws after that have read it.
bool IsBrief(const PassList& list, const FeedbackSwap& swap) {
  const CompiledGraph& graph = list.graph;
  const TargetFacts& facts = *list.facts(swap.destination);
  if (facts.persistent || facts.pinned || swap.destination == list.output || !IsOnlyWriter(graph, swap.pass))
    return false;
  for (std::size_t i = 0; i < graph.passes.size(); ++i) {
    const bool laterDraw = graph.passes[i].kind == MetalPassKind::Draw && graph.stepOf(i) > graph.stepOf(swap.pass);
    if (!laterDraw && Reads(graph.passes[i], swap.destination)) return false;
  }
  return true;
}

std::size_t MostInUseAtOnce(const CompiledGraph& graph, const std::vector<FeedbackSwap*>& swaps) {
  std::ptrdiff_t most = 0;
  for (const FeedbackSwap* swap : swaps) {
    const std::size_t now = graph.stepOf(swap->pass);
    most = std::max(most, std::ranges::count_if(swaps, [&](const FeedbackSwap* other) {
                      return graph.stepOf(other->pass) <= now && now <= other->lastRead;
                    }));
  }
  return static_cast<std::size_t>(most);
}

}  // namespace

bool EndsCanExchange(const PassList& list, const ScenePassDescription& copy) {
  const TargetFacts *const from = list.facts(copy.source), *const to = list.facts(copy.target);
  // What can be kept from frame to frame saves more than a trade would.
  return from && to && from != to && from->alone && to->alone && from->plain() && from->shape == to->shape &&
         !from->cacheable && !to->cacheable;
}

bool IsOnlyWriter(const CompiledGraph& graph, std::size_t pass) {
  return std::ranges::count(graph.passes, graph.passes[pass].target, &ScenePassDescription::target) == 1;
}

void PlanFeedbackSwaps(const PassList& list, TradePlan& plan) {
  const CompiledGraph& graph = list.graph;
  for (std::size_t i = 0; i < graph.passes.size(); ++i) {
    const ScenePassDescription& copy = graph.passes[i];
    if (!list.copies(i) || !EndsCanExchange(list, copy) || !OwnerLocalTarget(graph, copy.target, copy)) continue;
    if (list.facts(copy.source)->hasDepth || list.facts(copy.target)->hasDepth) continue;
    if (const auto writer = NextWriter(graph, i))
      plan.swaps.push_back({.pass = i, .source = copy.source, .destination = copy.target, .nextWriter = writer});
  }
}

void PlanPooledTrades(const PassList& list, TradePlan& plan) {
  std::map<std::string_view, std::vector<FeedbackSwap*>> bySource;
  for (FeedbackSwap& swap : plan.swaps) bySource[swap.source].push_back(&swap);
  for (const auto& [source, swaps] : bySource) {
    if (!std::ranges::all_of(swaps, [&](const FeedbackSwap* swap) { return IsBrief(list, *swap); })) continue;
    for (FeedbackSwap* swap : swaps) {
      swap->pool = plan.pools.size();
      swap->lastRead = LastRead(list.graph, *swap);
    }
    plan.pools.push_back({std::string(source), MostInUseAtOnce(list.graph, swaps)});
  }
}

// Copy trades are not planned where layers move.
void RefreshTradeOrder(const CompiledGraph& graph, TradePlan& plan) {
  for (FeedbackSwap& swap : plan.swaps) {
    swap.nextWriter = NextWriter(graph, swap.pass);
    if (swap.pool) swap.lastRead = LastRead(graph, swap);
  }
}

}  // namespace zadaradud::metal
