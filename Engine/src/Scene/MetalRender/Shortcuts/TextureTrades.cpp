#include "Scene/MetalRender/Shortcuts/TextureTrades.h"

#include <algorithm>
#include <ranges>

namespace zadaradud::metal {

void TextureTrades::adopt(TradePlan plan) {
  release();
  plan_ = std::move(plan);
  swapOf_.resize(graph_.passes.size());
  spares_.resize(plan_.pools.size());
  for (const FeedbackSwap& swap : plan_.swaps) {
    swapOf_[swap.pass] = ends_.size();
    if (swap.settleNeeded) settling_.push_back(ends_.size());
    Texture& destination = targets_.place(swap.destination);
    ends_.push_back({&targets_.place(swap.source), &destination});
    if (!swap.pool) continue;
    std::vector<Spare>& spares = spares_[*swap.pool];
    if (spares.size() < plan_.pools[*swap.pool].spares) spares.push_back({destination});
    targets_.lend(swap.destination, spares.back().texture);
  }
}

void TextureTrades::release() {
  plan_ = {};
  ends_.clear();
  swapOf_.clear();
  settling_.clear();
  spares_.clear();
  deferredTrades_.clear();
  swapsThisFrame_.clear();
}

void TextureTrades::beginFrame(std::span<const PassOutcome> outcomes) {
  outcomes_ = outcomes;
  deferredTrades_.clear();
  for (std::vector<Spare>& pool : spares_)
    for (Spare& spare : pool) spare.freeFrom = 0;
}

std::optional<TextureTrades::Copy> TextureTrades::beforeStep(std::size_t step) {
  exchangeBefore(step);
  const std::size_t pass = graph_.passAt(step);
  for (const std::size_t swap : settling_) {
    Ends& ends = ends_[swap];
    if (plan_.swaps[swap].nextWriter != pass || !std::exchange(ends.pending, false)) continue;
    if (!outcomes_[pass].replacesTarget()) return Copy{*ends.destination, *ends.source};
  }
  return std::nullopt;
}

TextureTrades::CopyIs TextureTrades::atCopy(std::size_t pass, FrameWork& work) {
  if (pass >= swapOf_.size() || !swapOf_[pass]) return CopyIs::ToBeMade;
  const std::size_t index = *swapOf_[pass];
  const FeedbackSwap& swap = plan_.swaps[index];
  if (swap.pool) return usePool(index, work);
  if (!sourceCanDoWithout(swap)) return CopyIs::ToBeMade;
  if (swap.copyTrade) {
    deferredTrades_.push_back(index);
    ++work.copyTrades;
  } else {
    exchange(*ends_[index].source, *ends_[index].destination);
    ++work.feedbackSwaps;
  }
  return CopyIs::Traded;
}

// A writer that draws over the source's picture would have to open with a copy of it, after the exchange. That blit is
// the one that the copy itself needs, so then the copy is made and the textures stay.
bool TextureTrades::sourceCanDoWithout(const FeedbackSwap& swap) const {
  if (!swap.writerThisFrame) return true;
  if (!swap.nextWriter || !outcomes_[*swap.nextWriter].renders()) return false;
  const ScenePassDescription& writer = graph_.passes[*swap.nextWriter];
  const bool goesOnWithItsSamples = writer.sampleCount > 1;
  return writer.loadAction != gpu::Load::Load || goesOnWithItsSamples || outcomes_[*swap.nextWriter].overwrites;
}

TextureTrades::CopyIs TextureTrades::usePool(std::size_t index, FrameWork& work) {
  const FeedbackSwap& swap = plan_.swaps[index];
  std::vector<Spare>& pool = spares_[*swap.pool];
  const std::size_t step = graph_.stepOf(swap.pass);
  const auto spare = std::ranges::find_if(pool, [step](const Spare& each) { return each.freeFrom <= step; });
  if (spare == pool.end()) return CopyIs::WithoutImage;

  const bool trades = sourceCanDoWithout(swap);
  if (trades) {
    exchange(*ends_[index].source, spare->texture);
    ++work.pooledTrades;
  }
  // No frame looks at a pooled destination before its copy, so a dropped one need not put it back.
  *ends_[index].destination = spare->texture;
  spare->freeFrom = swap.lastRead + 1;
  return trades ? CopyIs::Traded : CopyIs::ToBeMade;
}

void TextureTrades::exchange(Texture& a, Texture& b) {
  a.swap(b);
  swapsThisFrame_.emplace_back(&a, &b);
}

void TextureTrades::exchangeBefore(std::size_t step) {
  const auto due = [&](std::size_t swap) { return plan_.swaps[swap].tradeSlot < step; };
  for (const std::size_t swap : deferredTrades_) {
    if (!due(swap)) continue;
    exchange(*ends_[swap].source, *ends_[swap].destination);
    ends_[swap].pending = plan_.swaps[swap].settleNeeded;
  }
  std::erase_if(deferredTrades_, due);
}

void TextureTrades::keepFrame() {
  swapsThisFrame_.clear();
  for (const std::size_t swap : settling_) ends_[swap].pendingAtFrameStart = ends_[swap].pending;
}

void TextureTrades::undoFrame() {
  for (const auto& [a, b] : swapsThisFrame_ | std::views::reverse) a->swap(*b);
  swapsThisFrame_.clear();
  for (const std::size_t swap : settling_) ends_[swap].pending = ends_[swap].pendingAtFrameStart;
}

std::vector<TextureTrades::Copy> TextureTrades::unsettled() const {
  std::vector<Copy> copies;
  for (const Ends& ends : ends_)
    if (ends.pending) copies.push_back({*ends.destination, *ends.source});
  return copies;
}

void TextureTrades::settled() {
  for (Ends& ends : ends_) ends.pending = ends.pendingAtFrameStart = false;
}

}  // namespace zadaradud::metal
