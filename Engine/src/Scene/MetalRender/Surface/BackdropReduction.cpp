#include "Scene/MetalRender/Surface/BackdropReduction.h"

#include <algorithm>
#include <cmath>

namespace zadaradud {
namespace {

constexpr std::uint32_t kSmallSide = 128;
constexpr std::uint32_t kLargestInOneStep = 1024;

std::uint32_t scaled(double side, double scale) { return std::max<long>(std::lround(side * scale), 1); }

// A sample for every four pixels of the source. The tolerance keeps a whole ratio from gaining one more.
std::uint32_t taps(double source, double size) {
  return static_cast<std::uint32_t>(std::max(std::ceil(source / size * 0.25 - 1e-9), 1.0));
}

}  // namespace

std::vector<BackdropReductionStep> PlanBackdropReduction(std::uint32_t width, std::uint32_t height) {
  width = std::max(width, 1u);
  height = std::max(height, 1u);
  const std::uint32_t longSide = std::max(width, height);
  const double reduction = static_cast<double>(kSmallSide) / longSide;
  const std::uint32_t smallWidth = scaled(width, reduction), smallHeight = scaled(height, reduction);

  std::vector<BackdropReductionStep> steps;
  const auto add = [&](std::uint32_t toWidth, std::uint32_t toHeight, bool eighth) {
    steps.push_back({toWidth, toHeight, eighth, taps(width, toWidth), taps(height, toHeight)});
    width = toWidth;
    height = toHeight;
  };
  if (longSide > kLargestInOneStep) add(scaled(width, 0.125), scaled(height, 0.125), true);
  add(smallWidth, smallHeight, false);
  return steps;
}

}  // namespace zadaradud
