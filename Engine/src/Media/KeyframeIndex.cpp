#include "Media/KeyframeIndex.h"

#include <algorithm>

namespace zadaradud::media {

void KeyframeIndex::build(const std::vector<Sample>& samples) {
  indices.clear();
  for (std::uint32_t index = 0; index < samples.size(); ++index) {
    if (samples[index].keyFrame) indices.push_back(index);
  }
  monotone = std::ranges::is_sorted(indices, {}, [&](std::uint32_t index) { return samples[index].pts; });
}

std::optional<std::size_t> KeyframeIndex::findAtOrBefore(const std::vector<Sample>& samples, std::int64_t pts) const {
  if (indices.empty()) return std::nullopt;
  const auto timeOf = [&](std::uint32_t index) { return samples[index].pts; };
  if (monotone) {
    const auto after = std::ranges::upper_bound(indices, pts, {}, timeOf);
    return after == indices.begin() ? *after : after[-1];
  }
  std::optional<std::uint32_t> best;
  for (const std::uint32_t index : indices) {
    if (timeOf(index) <= pts && (!best || timeOf(index) >= timeOf(*best))) best = index;
  }
  return best.value_or(indices.front());
}

}  // namespace zadaradud::media
