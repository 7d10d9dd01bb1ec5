#include "Scene/Text/Glyphs/DistanceField.h"

#include <algorithm>
#include <cmath>

namespace zadaradud {
namespace {

constexpr double kFar = 1e20;

// Felzenszwalb and Huttenlocher: every cost is the foot of a parabola, and the result is their lower envelope.
void SquaredDistanceLine(double* line, std::size_t stride, std::size_t length) {
  struct Parabola {
    double foot, cost;
    double from;  // where it becomes the lowest
  };
  std::vector<Parabola> envelope{{0, line[0], -kFar}};
  for (std::size_t i = 1; i < length; ++i) {
    Parabola next{static_cast<double>(i), line[i * stride], -kFar};
    for (; !envelope.empty(); envelope.pop_back()) {
      const Parabola& last = envelope.back();
      next.from = (next.cost - last.cost + next.foot * next.foot - last.foot * last.foot) / (next.foot - last.foot) / 2;
      if (next.from > last.from) break;
    }
    envelope.push_back(next);
  }
  for (std::size_t i = 0, k = 0; i < length; ++i) {
    const auto at = static_cast<double>(i);
    while (k + 1 < envelope.size() && envelope[k + 1].from < at) ++k;
    line[i * stride] = envelope[k].cost + (at - envelope[k].foot) * (at - envelope[k].foot);
  }
}

void SquaredDistanceTransform(std::vector<double>& costs, std::size_t width, std::size_t height) {
  for (std::size_t x = 0; x < width; ++x) SquaredDistanceLine(&costs[x], width, height);
  for (std::size_t y = 0; y < height; ++y) SquaredDistanceLine(&costs[y * width], 1, width);
}

// The squared distance from a pixel's centre to what covers this much of it.
double CostOf(double share) {
  const double gap = std::max(0.5 - share, 0.0);
  return share <= 0 ? kFar : gap * gap;
}

}  // namespace

std::vector<std::uint8_t> DistanceFieldOfCoverage(std::span<const std::uint8_t> coverage, std::uint32_t width,
                                                  std::uint32_t height) {
  std::vector<double> toInk, toPaper;
  for (const std::uint8_t covered : coverage) {
    toInk.push_back(CostOf(covered / 255.0));
    toPaper.push_back(CostOf((255 - covered) / 255.0));
  }
  SquaredDistanceTransform(toInk, width, height);
  SquaredDistanceTransform(toPaper, width, height);

  std::vector<std::uint8_t> field(coverage.size() * 4, 255);
  for (std::size_t i = 0; i < coverage.size(); ++i) {
    const double inside = std::sqrt(toPaper[i]) - std::sqrt(toInk[i]);
    std::fill_n(&field[4 * i], 3, FieldByte(static_cast<float>(inside / kFieldRange + 0.5)));
  }
  return field;
}

}  // namespace zadaradud
