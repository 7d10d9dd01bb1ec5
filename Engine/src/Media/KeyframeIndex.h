// The samples from which decoding can start.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "Media/VideoStreamInfo.h"

namespace zadaradud::media {

struct KeyframeIndex {
  void build(const std::vector<Sample>& samples);

  // The key frame with the latest time not after `pts`, or the first when all lie after it. Nothing without key frames.
  std::optional<std::size_t> findAtOrBefore(const std::vector<Sample>& samples, std::int64_t pts) const;

  std::vector<std::uint32_t> indices;  // in the order of the table
  bool monotone = true;                // their times never decrease
};

}  // namespace zadaradud::media
