#include "Scene/RenderGraph/StaticSubgraphCache.h"

#include <algorithm>
#include <numeric>
#include <ranges>
#include <string_view>
#include <unordered_map>
#include <utility>

#include "Scene/RenderGraph/StaticHash.h"

namespace zadaradud::render {
namespace {

constexpr std::uint64_t kSeed = 0x14650fb0739d0383;

}  // namespace

void StaticSubgraphCache::Compile(std::span<const StaticPassDesc> passes, std::string_view shown) {
  Reset();
  std::unordered_map<std::string_view, std::size_t> byName;
  for (const StaticPassDesc& desc : passes) {
    Pass& pass = passes_.emplace_back(Pass{.begins = desc.begins, .layer = desc.layer});
    if (desc.target.empty()) continue;
    const auto [known, isNew] = byName.try_emplace(desc.target, targets_.size());
    if (isNew) {
      targets_.push_back({.name = desc.target});
      pictures_.emplace_back();
    }
    pass.target = static_cast<std::int64_t>(known->second);
    pictures_[known->second].allNeeded |= desc.allNeeded;
  }
  for (std::size_t i = 0; i < passes.size(); ++i) {
    passes_[i].firstRead = reads_.size();
    for (const std::string& name : passes[i].reads)
      if (const auto source = byName.find(name); source != byName.end()) reads_.push_back(source->second);
    passes_[i].endOfReads = reads_.size();
  }
  if (const auto target = byName.find(shown); target != byName.end())
    shown_ = static_cast<std::int64_t>(target->second);
  order_.resize(passes.size());
  std::iota(order_.begin(), order_.end(), 0);
  findCacheableTargets(passes);
  findWhatOutlivesFrames();
  InvalidateAll();
}

// A pass is found once all was found that its picture comes from: the last pass before it that drew what it reads, or
// else that of the frame before, and the one that it draws over. So whatever builds up from frame to frame never is,
// while effects may take turns in two targets. What looks at the shown target depends on all of the scene.
void StaticSubgraphCache::findCacheableTargets(std::span<const StaticPassDesc> passes) {
  std::vector<std::size_t> missing(passes_.size()), drawnBy(targets_.size());
  std::vector<std::size_t> drawsOver(passes_.size());  // the next pass of the same target; 0 for none
  std::vector<std::vector<std::size_t>> lookAt(passes_.size()), readersOf(targets_.size());
  for (std::size_t i = 0; i < passes_.size(); ++i)
    if (passes_[i].target != kNoTarget) drawnBy[passes_[i].target] = i;
  for (std::size_t i = 0; i < passes_.size(); ++i) {
    if (passes_[i].target == kNoTarget) continue;
    const auto target = static_cast<std::size_t>(passes_[i].target);
    if (passes[i].flags != 0) ++missing[i];  // for ever
    for (const std::size_t source : readsOf(passes_[i])) {
      missing[i] += static_cast<std::int64_t>(source) == shown_ ? 2 : 1;
      lookAt[drawnBy[source]].push_back(i);
      readersOf[source].push_back(target);
    }
    if (drawnBy[target] < i) {
      ++missing[i];
      drawsOver[drawnBy[target]] = i;
    }
    drawnBy[target] = i;
  }
  std::vector<std::size_t> found, moving;
  const auto finds = [&](std::size_t pass) {
    if (--missing[pass] == 0) found.push_back(pass);
  };
  for (std::size_t i = 0; i < passes_.size(); ++i)
    if (missing[i] == 0) found.push_back(i);
  for (std::size_t next = 0; next < found.size(); ++next) {
    const std::size_t pass = found[next];
    if (drawsOver[pass] != 0) finds(drawsOver[pass]);
    for (const std::size_t follower : lookAt[pass]) finds(follower);
  }

  // One picture that changes is enough for a target, and for all that reads it.
  const auto moves = [&](std::size_t target) {
    if (std::exchange(targets_[target].cacheable, false)) moving.push_back(target);
  };
  for (Target& target : targets_) target.cacheable = true;
  for (std::size_t i = 0; i < passes_.size(); ++i)
    if (missing[i] != 0) moves(static_cast<std::size_t>(passes_[i].target));
  for (std::size_t next = 0; next < moving.size(); ++next)
    for (const std::size_t reader : readersOf[moving[next]]) moves(reader);

  for (std::size_t i = 0; i < targets_.size(); ++i) {
    const std::vector<std::size_t>& readers = readersOf[i];
    const auto isMadeOf = [&](std::size_t reader) { return std::ranges::count(readersOf[reader], i) != 0; };
    targets_[i].passesOn = targets_[i].cacheable && !readers.empty() && std::ranges::all_of(readers, isMadeOf);
  }
}

// A layer that is hidden now may show later, and then look at what lies there.
void StaticSubgraphCache::findWhatOutlivesFrames() {
  struct Beginning {
    bool made = false;
    const void* layer = nullptr;
  };
  std::vector<Beginning> beginnings(targets_.size());
  for (Picture& picture : pictures_) picture.outlivesFrame = picture.allNeeded;
  if (shown_ != kNoTarget) pictures_[shown_].outlivesFrame = true;
  for (const std::size_t i : order_) {
    const Pass& pass = passes_[i];
    for (const std::size_t source : readsOf(pass)) {
      const auto& [made, layer] = beginnings[source];
      if (!made || (layer && layer != pass.layer)) pictures_[source].outlivesFrame = true;
    }
    if (pass.target == kNoTarget) continue;
    Beginning& beginning = beginnings[pass.target];
    if (pass.begins && (!beginning.made || !pass.layer)) beginning = {true, pass.layer};
  }
}

void StaticSubgraphCache::SetExecutionOrder(std::span<const std::size_t> order) {
  const std::size_t count = passes_.size();
  if (order.size() != count) return;
  std::vector<bool> named(count);
  for (const std::size_t pass : order) {
    if (pass >= count || named[pass]) return;
    named[pass] = true;
  }
  order_.assign(order.begin(), order.end());
  findWhatOutlivesFrames();
}

void StaticSubgraphCache::SetTargetPinned(std::size_t index, bool pinned, std::uint64_t bytes) {
  if (index >= targets_.size()) return;
  Target& target = targets_[index];
  if (!pinned) {
    bytes = 0;
    pictures_[index].held = 0;
  }
  pinnedBytes_ += bytes - target.pinnedBytes;
  target.pinned = pinned;
  target.pinnedBytes = bytes;
}

void StaticSubgraphCache::InvalidateAll() {
  ++invalidations_;
  for (Picture& picture : pictures_) {
    picture.now = StaticHashMix(~kSeed, invalidations_);  // that of no pass
    picture.held = 0;
  }
}

bool StaticSubgraphCache::Plan(std::span<const StaticPassSample> samples, std::span<std::uint8_t> skip) {
  std::ranges::fill(skip, kRuns);
  if (samples.size() < passes_.size() || skip.size() < passes_.size()) return true;

  for (Picture& picture : pictures_) {
    picture.before = picture.now;
    picture.drawn = picture.neededHalfway = false;
  }
  for (const std::size_t pass : order_) follow(pass, samples[pass]);
  const bool changed = std::ranges::any_of(
      pictures_, [](const Picture& picture) { return picture.outlivesFrame && picture.now != picture.before; });
  while (!judgeAll(samples, skip, changed)) {
  }
  for (Picture& picture : pictures_)
    if (picture.ran) picture.held = picture.endsWhole ? picture.now : 0;
  return changed;
}

// False when a target was to keep its last picture, while some pass needs one that it has only halfway through the
// frame. That is known now, and the next try succeeds unless there is another one.
bool StaticSubgraphCache::judgeAll(std::span<const StaticPassSample> samples, std::span<std::uint8_t> skip,
                                   bool changed) {
  for (Picture& picture : pictures_) {
    picture.ran = picture.leftOut = picture.kept = picture.neededEarlier = false;
    picture.seen = picture.wanted = picture.outlivesFrame;
  }
  for (const std::size_t pass : order_ | std::views::reverse) skip[pass] = judge(passes_[pass], samples[pass], changed);
  return std::ranges::none_of(pictures_, [](const Picture& picture) { return picture.kept && picture.neededHalfway; });
}

void StaticSubgraphCache::follow(std::size_t index, const StaticPassSample& sample) {
  const Pass& pass = passes_[index];
  if (pass.target == kNoTarget || sample.effect == PassEffect::None) return;
  std::uint64_t drawn = StaticHashMix(StaticHashMix(kSeed, index), sample.hash);
  for (const std::size_t source : readsOf(pass)) {
    Picture& picture = pictures_[source];
    drawn = StaticHashMix(StaticHashMix(drawn, kSeed), picture.now);
  }
  Picture& target = pictures_[pass.target];
  const bool goesOn = sample.effect == PassEffect::DrawsOver || (sample.effect == PassEffect::Begins && target.drawn);
  target.now = goesOn ? StaticHashMix(StaticHashMix(target.now, kSeed), drawn) : drawn;
  target.drawn = true;
}

StaticSubgraphCache::Skip StaticSubgraphCache::judge(const Pass& pass, const StaticPassSample& sample, bool changed) {
  if (pass.target == kNoTarget || sample.effect == PassEffect::None) return kRuns;
  Picture& target = pictures_[pass.target];
  const bool replaces = sample.effect == PassEffect::Replaces && !target.allNeeded;
  const bool seen = target.seen, wanted = target.wanted;
  if (seen) {
    if (replaces) target.seen = false;
    for (const std::size_t source : readsOf(pass)) pictures_[source].seen = true;
  }
  if (!changed) return seen ? kKept : kUnseen;

  target.neededHalfway |= target.neededEarlier;
  const bool isLast = !target.ran && !target.leftOut;
  target.kept |= wanted && isLast && targets_[pass.target].pinned && target.held == target.now && !target.neededHalfway;
  if (!wanted || target.kept) {
    target.leftOut = true;
    return seen ? kKept : kUnseen;
  }
  if (!std::exchange(target.ran, true)) target.endsWhole = !target.leftOut;
  if (replaces) target.wanted = false;
  for (const std::size_t source : readsOf(pass)) {
    pictures_[source].wanted = true;
    pictures_[source].neededEarlier |= pictures_[source].kept;
  }
  return kRuns;
}

}  // namespace zadaradud::render
