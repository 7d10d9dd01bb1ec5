#include "Scene/ColourUnseenEdges.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <vector>

namespace zadaradud {
namespace {

using Rows = std::array<std::uint8_t*, 3>;  // the one above, its own, the one below

bool IsLeftOver(const std::uint8_t* pixel) {
  return pixel[3] == 0 && pixel[0] == pixel[1] && pixel[1] == pixel[2] && (pixel[0] == 0 || pixel[0] == 255);
}

void TakeColourAround(const Rows& rows, std::int32_t x, std::int32_t width) {
  std::array<std::uint32_t, 4> sum{};
  for (const std::uint8_t* const row : rows) {
    for (std::int32_t i = std::max(x - 1, 0); i <= std::min(x + 1, width - 1); ++i) {
      const std::uint8_t* const pixel = row + std::size_t(i) * 4;
      for (std::size_t c = 0; c < 3; ++c) sum[c] += pixel[c] * pixel[3];
      sum[3] += pixel[3];
    }
  }
  for (std::size_t c = 0; c < 3; ++c) rows[1][std::size_t(x) * 4 + c] = std::uint8_t((sum[c] + sum[3] / 2) / sum[3]);
}

}  // namespace

void ColourUnseenEdges(std::uint8_t* rgba, std::int32_t width, std::int32_t height) {
  const auto row = [&](std::int32_t y) { return rgba + std::size_t(std::clamp(y, 0, height - 1)) * width * 4; };
  std::vector<std::uint8_t> seen(std::size_t(width) + 2);  // in any of the three rows; nothing is, beside the picture
  for (std::int32_t y = 0; y < height; ++y) {
    const Rows rows{row(y - 1), row(y), row(y + 1)};
    for (std::size_t x = 0; x < std::size_t(width); ++x)
      seen[x + 1] = rows[0][x * 4 + 3] | rows[1][x * 4 + 3] | rows[2][x * 4 + 3];
    for (std::int32_t x = 0; x < width; ++x)
      if ((seen[x] | seen[x + 1] | seen[x + 2]) != 0 && IsLeftOver(rows[1] + std::size_t(x) * 4))
        TakeColourAround(rows, x, width);
  }
}

}  // namespace zadaradud
