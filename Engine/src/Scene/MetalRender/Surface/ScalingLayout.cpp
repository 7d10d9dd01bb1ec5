#include "Scene/MetalRender/Surface/ScalingLayout.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace zadaradud {
namespace {

// Halves go away from zero. Any factor is allowed, so the result may not fit.
std::int32_t toPixel(double value) {
  if (std::isnan(value)) return 0;
  constexpr double lowest = std::numeric_limits<std::int32_t>::min();
  constexpr double highest = std::numeric_limits<std::int32_t>::max();
  return static_cast<std::int32_t>(std::clamp(std::round(value), lowest, highest));
}

PixelRect toPixels(double scale, double x, double y, double width, double height) {
  return {toPixel(scale * x), toPixel(scale * y), toPixel(scale * width), toPixel(scale * height)};
}

}  // namespace

std::optional<ZadaradudScalingMode> ZadaradudScalingModeFromValue(std::int64_t value) {
  if (value < 0 || value > 4) return std::nullopt;
  return static_cast<ZadaradudScalingMode>(value);
}

double PositiveOr1(double value) { return std::isfinite(value) && value > 0 ? value : 1; }

double FramingOrMiddle(double value) { return std::isfinite(value) ? std::clamp(value, 0.0, 1.0) : 0.5; }

std::uint32_t InPoints(std::uint32_t pixels, double scale) {
  return static_cast<std::uint32_t>(std::max(toPixel(pixels / PositiveOr1(scale)), 1));
}

ZadaradudScalingLayout ComputeZadaradudScalingLayout(ZadaradudScalingMode mode, std::uint32_t sourceWidth,
                                                     std::uint32_t sourceHeight, std::uint32_t outputWidth,
                                                     std::uint32_t outputHeight, double scale, double factor,
                                                     double framingX, double framingY) {
  ZadaradudScalingLayout layout;
  layout.sourceWidth = std::max(sourceWidth, 1u);
  layout.sourceHeight = std::max(sourceHeight, 1u);
  layout.outputWidth = std::max(outputWidth, 1u);
  layout.outputHeight = std::max(outputHeight, 1u);
  scale = PositiveOr1(scale);
  factor = PositiveOr1(factor);

  const double ratioX = layout.outputWidth / layout.sourceWidth, ratioY = layout.outputHeight / layout.sourceHeight;
  double scaleX = 1, scaleY = 1;
  switch (mode) {
    case ZadaradudScalingMode::None:
      break;
    case ZadaradudScalingMode::Stretch:
      scaleX = ratioX;
      scaleY = ratioY;
      break;
    case ZadaradudScalingMode::Fit:
    case ZadaradudScalingMode::FitOverBackdrop:
      scaleX = scaleY = std::min(ratioX, ratioY);
      break;
    case ZadaradudScalingMode::Fill:
      scaleX = scaleY = std::max(ratioX, ratioY);
      break;
  }
  layout.scaleX = factor * scaleX;
  layout.scaleY = factor * scaleY;

  const double width = layout.scaleX * layout.sourceWidth, height = layout.scaleY * layout.sourceHeight;
  layout.picture = toPixels(scale, FramingOrMiddle(framingX) * (layout.outputWidth - width),
                            FramingOrMiddle(framingY) * (layout.outputHeight - height), width, height);
  layout.output = toPixels(scale, 0, 0, layout.outputWidth, layout.outputHeight);
  if (mode != ZadaradudScalingMode::FitOverBackdrop) return layout;

  const double cover = std::max(ratioX, ratioY);
  const double coverWidth = cover * layout.sourceWidth, coverHeight = cover * layout.sourceHeight;
  layout.cover = toPixels(scale, (layout.outputWidth - coverWidth) * 0.5, (layout.outputHeight - coverHeight) * 0.5,
                          coverWidth, coverHeight);
  // A pixel more or less is rounding.
  layout.surroundVisible = std::int64_t{layout.output.width} - layout.picture.width > 1 ||
                           std::int64_t{layout.output.height} - layout.picture.height > 1;
  return layout;
}

SurroundBands ComputeSurroundBands(const PixelRect& outer, const PixelRect& inner) {
  // The right and bottom edges of a rectangle may lie beyond what its numbers can hold.
  const std::int64_t outerRight = std::int64_t{outer.x} + outer.width;
  const std::int64_t outerBottom = std::int64_t{outer.y} + outer.height;
  const std::int64_t left = std::max(outer.x, inner.x), top = std::max(outer.y, inner.y);
  const std::int64_t right = std::min(outerRight, std::int64_t{inner.x} + inner.width);
  const std::int64_t bottom = std::min(outerBottom, std::int64_t{inner.y} + inner.height);

  SurroundBands bands;
  const auto add = [&](std::int64_t x, std::int64_t y, std::int64_t endX, std::int64_t endY) {
    if (endX <= x || endY <= y) return;
    bands.rects[bands.count++] = {static_cast<std::int32_t>(x), static_cast<std::int32_t>(y),
                                  static_cast<std::int32_t>(endX - x), static_cast<std::int32_t>(endY - y)};
  };
  if (left >= right || top >= bottom) {
    add(outer.x, outer.y, outerRight, outerBottom);
    return bands;
  }
  add(outer.x, outer.y, outerRight, top);
  add(outer.x, bottom, outerRight, outerBottom);
  add(outer.x, top, left, bottom);
  add(right, top, outerRight, bottom);
  return bands;
}

}  // namespace zadaradud
