// Copies that need not move a pixel. When the source of a copy is about to be drawn anew, the destination can have the
// source's texture, and the source goes on with one whose picture no longer matters. There are three ways:
//
//   feedback swap   nobody reads the source before it is drawn again: the two exchange textures at the copy
//   pooled trade    the same, where the destinations are needed only for a moment: a few textures serve all of them
//   copy trade      the source is still read, or is drawn again in the next frame: they exchange after its last reader
//
// These functions plan, in this order; TextureTrades.h carries the plan out.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <vector>

#include "Scene/MetalRender/Shortcuts/PassList.h"

namespace zadaradud::metal {

// The plan for one copy.
struct FeedbackSwap {
  std::size_t pass = 0;
  std::string source, destination;
  std::optional<std::size_t> nextWriter;  // of the source; none while the order of the layers allows no exchange

  // Of a pooled trade.
  std::optional<std::size_t> pool;
  std::size_t lastRead = 0;  // the step after which the destination's texture is free again

  // Of a copy trade.
  bool copyTrade = false;
  std::size_t tradeSlot = 0;    // the step after which the two exchange
  bool writerThisFrame = true;  // else it runs before the copy, so in the next frame
  bool settleNeeded = false;    // and may want the source's picture, which then has to be copied back
};

struct PooledTrade {
  std::string source;
  std::size_t spares = 0;  // textures beside the source's: as many as destinations are in use at once
};

struct TradePlan {
  std::vector<FeedbackSwap> swaps;
  std::vector<PooledTrade> pools;
};

void PlanFeedbackSwaps(const PassList& list, TradePlan& plan);
void PlanPooledTrades(const PassList& list, TradePlan& plan);
void PlanCopyTrades(const PassList& list, TradePlan& plan);

// After layers changed places. Allocates nothing.
void RefreshTradeOrder(const CompiledGraph& graph, TradePlan& plan);

// Both ends of the copy have textures to themselves, and nobody could tell one from the other.
bool EndsCanExchange(const PassList& list, const ScenePassDescription& copy);
bool IsOnlyWriter(const CompiledGraph& graph, std::size_t pass);

}  // namespace zadaradud::metal
