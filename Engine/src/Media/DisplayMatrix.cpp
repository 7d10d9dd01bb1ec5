#include "Media/DisplayMatrix.h"

#include <iterator>

namespace zadaradud::media {
namespace {

constexpr std::array<int, 4> kLinearParts[] = {{1, 0, 0, 1},  {0, 1, -1, 0}, {-1, 0, 0, -1}, {0, -1, 1, 0},
                                               {-1, 0, 0, 1}, {1, 0, 0, -1}, {0, 1, 1, 0},   {0, -1, -1, 0}};

}  // namespace

std::array<int, 4> LinearPartOf(Orientation orientation) {
  const auto index = static_cast<std::size_t>(orientation);
  return kLinearParts[index < std::size(kLinearParts) ? index : 0];
}

DisplayMatrix DisplayMatrixOf(Orientation orientation) {
  const auto [a, b, c, d] = LinearPartOf(orientation);
  return {a * 0x10000, b * 0x10000, 0, c * 0x10000, d * 0x10000, 0, 0, 0, 0x40000000};
}

std::optional<Orientation> ClassifyDisplayMatrix(const DisplayMatrix& matrix) {
  const auto [a, b, u, c, d, v, x, y, w] = matrix;
  if (u != 0 || v != 0 || w <= 0) return std::nullopt;
  const std::int64_t one = std::int64_t{w} * 65536;
  const auto is = [one](std::int64_t entry, int sign) { return entry * (1 << 30) == sign * one; };
  for (std::uint8_t index = 0; index < std::size(kLinearParts); ++index) {
    const auto& part = kLinearParts[index];
    if (is(a, part[0]) && is(b, part[1]) && is(c, part[2]) && is(d, part[3])) return Orientation{index};
  }
  return std::nullopt;
}

bool SwapsAxes(Orientation orientation) { return LinearPartOf(orientation)[0] == 0; }

}  // namespace zadaradud::media
