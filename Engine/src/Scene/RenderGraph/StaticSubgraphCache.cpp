#include "Scene/RenderGraph/StaticSubgraphCache.h"

#include <algorithm>
#include <numeric>
#include <string_view>
#include <unordered_map>

#include "Scene/RenderGraph/StaticHash.h"

namespace zadaradud::render {
namespace {

constexpr std::uint64_t kSeed = 0x14650fb0739d0383;

}  // namespace

void StaticSubgraphCache::Reset() { *this = {}; }

void StaticSubgraphCache::Compile(std::span<const StaticPassDesc> passes) {
  Reset();
  collectWritersAndReads(passes);
  findCacheableTargets(passes);
  position_.resize(passes.size());
  std::iota(position_.begin(), position_.end(), 0);
  applyOrder();
}

void StaticSubgraphCache::collectWritersAndReads(std::span<const StaticPassDesc> passes) {
  std::unordered_map<std::string_view, std::size_t> byName;
  std::vector<std::vector<std::size_t>> writersOf;
  std::vector<std::size_t> withoutTarget;
  passTarget_.reserve(passes.size());
  for (std::size_t pass = 0; pass < passes.size(); ++pass) {
    const std::string& name = passes[pass].target;
    if (name.empty()) {
      passTarget_.push_back(kNoTarget);
      withoutTarget.push_back(pass);
      continue;
    }
    const auto [known, isNew] = byName.try_emplace(name, targets_.size());
    if (isNew) {
      targets_.push_back({.name = name});
      writersOf.emplace_back();
    }
    passTarget_.push_back(static_cast<std::int64_t>(known->second));
    writersOf[known->second].push_back(pass);
  }

  const auto appendReads = [&](const std::vector<std::size_t>& readers) {
    const std::size_t begin = reads_.size();
    for (const std::size_t pass : readers) {
      for (const std::string& name : passes[pass].reads) {
        const auto source = byName.find(name);
        if (source != byName.end()) reads_.push_back({.pass = pass, .source = source->second});
      }
    }
    return Range{begin, reads_.size()};
  };
  for (const std::vector<std::size_t>& writers : writersOf) {
    writersOf_.push_back({writers_.size(), writers_.size() + writers.size()});
    writers_.insert(writers_.end(), writers.begin(), writers.end());
    readsOf_.push_back(appendReads(writers));
  }
  appendReads(withoutTarget);

  shape_.resize(targets_.size());
  signature_.resize(targets_.size());
  storedSignature_.resize(targets_.size());
}

// A target is found once all that it reads was found, so whatever lies on a cycle, or depends on one, never is.
void StaticSubgraphCache::findCacheableTargets(std::span<const StaticPassDesc> passes) {
  const std::size_t count = targets_.size();
  std::vector<std::size_t> missing(count);
  std::vector<std::vector<std::size_t>> readersOf(count);
  std::vector<char> changes(count);
  for (std::size_t target = 0; target < count; ++target) {
    const auto [begin, end] = readsOf_[target];
    missing[target] = end - begin;
    for (std::size_t i = begin; i < end; ++i) readersOf[reads_[i].source].push_back(target);
  }
  for (std::size_t pass = 0; pass < passes.size(); ++pass) {
    if (passTarget_[pass] != kNoTarget && passes[pass].flags != 0) changes[passTarget_[pass]] = true;
  }

  const auto findIfComplete = [&](std::size_t target) {
    if (missing[target] > 0 || changes[target]) return;
    targets_[target].cacheable = true;
    signingOrder_.push_back(target);
  };
  for (std::size_t target = 0; target < count; ++target) findIfComplete(target);
  for (std::size_t next = 0; next < signingOrder_.size(); ++next) {
    for (const std::size_t reader : readersOf[signingOrder_[next]]) {
      --missing[reader];
      findIfComplete(reader);
    }
  }
}

void StaticSubgraphCache::SetExecutionOrder(std::span<const std::size_t> order) {
  const std::size_t count = passTarget_.size();
  if (order.size() != count) return;
  std::vector<std::size_t> position(count, count);
  for (std::size_t i = 0; i < count; ++i) {
    if (order[i] >= count || position[order[i]] != count) return;
    position[order[i]] = i;
  }
  position_ = std::move(position);
  applyOrder();
}

void StaticSubgraphCache::applyOrder() {
  const auto earlier = [&](std::size_t a, std::size_t b) { return position_[a] < position_[b]; };
  for (std::size_t target = 0; target < targets_.size(); ++target) {
    const auto [begin, end] = writersOf_[target];
    std::sort(writers_.begin() + begin, writers_.begin() + end, earlier);
    targets_[target].readBetweenWrites = false;
  }
  for (Read& read : reads_) {
    const auto [begin, end] = writersOf_[read.source];
    const auto first = writers_.begin() + begin;
    read.writersBefore = std::lower_bound(first, writers_.begin() + end, read.pass, earlier) - first;
    if (read.writersBefore > 0 && read.writersBefore < end - begin) targets_[read.source].readBetweenWrites = true;
  }
  for (const std::size_t target : signingOrder_) {
    std::uint64_t shape = kSeed;
    const auto [firstWriter, lastWriter] = writersOf_[target];
    for (std::size_t i = firstWriter; i < lastWriter; ++i) shape = StaticHashMix(shape, writers_[i]);
    const auto [firstRead, lastRead] = readsOf_[target];
    for (std::size_t i = firstRead; i < lastRead; ++i) shape = StaticHashMix(shape, reads_[i].writersBefore);
    shape_[target] = shape;
  }
}

void StaticSubgraphCache::SetTargetPinned(std::size_t index, bool pinned, std::uint64_t bytes) {
  if (index >= targets_.size()) return;
  Target& target = targets_[index];
  if (!pinned) {
    bytes = 0;
    target.valid = false;
  }
  pinnedBytes_ += bytes - target.pinnedBytes;
  target.pinned = pinned;
  target.pinnedBytes = bytes;
}

void StaticSubgraphCache::InvalidateAll() {
  for (Target& target : targets_) target.valid = false;
  std::fill(storedSignature_.begin(), storedSignature_.end(), 0);
}

void StaticSubgraphCache::Plan(std::span<const StaticPassSample> samples, std::span<std::uint8_t> skip) {
  std::fill(skip.begin(), skip.end(), 0);
  const std::size_t count = passTarget_.size();
  if (samples.size() < count || skip.size() < count) return;

  for (const std::size_t target : signingOrder_) signature_[target] = sign(target, samples);

  std::uint64_t skipped = 0;
  for (std::size_t pass = 0; pass < count; ++pass) {
    if (passTarget_[pass] == kNoTarget || !holdsItsPicture(passTarget_[pass])) continue;
    skip[pass] = 1;
    ++skipped;
  }
  skippedPasses_ += skipped;
  executedPasses_ += count - skipped;

  for (const std::size_t target : signingOrder_) {
    storedSignature_[target] = signature_[target];
    targets_[target].valid = targets_[target].pinned;
  }
}

std::uint64_t StaticSubgraphCache::sign(std::size_t target, std::span<const StaticPassSample> samples) const {
  std::uint64_t signature = shape_[target];
  const auto [firstWriter, lastWriter] = writersOf_[target];
  for (std::size_t i = firstWriter; i < lastWriter; ++i) {
    const StaticPassSample& sample = samples[writers_[i]];
    signature = StaticHashMix(StaticHashMix(signature, sample.hash), sample.state);
  }
  const auto [firstRead, lastRead] = readsOf_[target];
  for (std::size_t i = firstRead; i < lastRead; ++i) {
    const Read& read = reads_[i];
    const auto& source = read.writersBefore == 0 ? storedSignature_ : signature_;
    signature = StaticHashMix(signature, source[read.source]);
  }
  return signature;
}

bool StaticSubgraphCache::holdsItsPicture(std::size_t index) const {
  const Target& target = targets_[index];
  return target.cacheable && !target.readBetweenWrites && target.valid && signature_[index] == storedSignature_[index];
}

}  // namespace zadaradud::render
