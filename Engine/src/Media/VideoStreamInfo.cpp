#include "Media/VideoStreamInfo.h"

#include <algorithm>

namespace zadaradud::media {

std::string FourCCString(std::uint32_t code) {
  std::string text;
  for (int shift = 24; shift >= 0; shift -= 8) {
    const auto byte = static_cast<std::uint8_t>(code >> shift);
    text += byte >= 32 && byte <= 126 ? static_cast<char>(byte) : '?';
  }
  return text;
}

std::size_t ReorderDepth(const std::vector<Sample>& samples) {
  if (std::ranges::is_sorted(samples, {}, &Sample::pts)) return 0;
  std::vector<std::int64_t> times(samples.size());
  std::ranges::transform(samples, times.begin(), &Sample::pts);
  std::ranges::sort(times);

  // A Fenwick tree that counts the samples met so far by the rank of their time.
  std::vector<std::uint32_t> met(times.size() + 1);
  std::size_t depth = 0;
  for (std::size_t index = 0; index < samples.size(); ++index) {
    const std::size_t rank = std::ranges::upper_bound(times, samples[index].pts) - times.begin();
    std::size_t notLater = 0;
    for (std::size_t node = rank; node > 0; node &= node - 1) notLater += met[node];
    depth = std::max(depth, index - notLater);
    for (std::size_t node = rank; node < met.size(); node += node & -node) ++met[node];
  }
  return depth;
}

}  // namespace zadaradud::media
