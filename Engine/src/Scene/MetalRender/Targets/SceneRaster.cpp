#include "Scene/MetalRender/Targets/SceneRaster.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <optional>

#include "Scene/MetalRender/Surface/ScalingLayout.h"
#include "Scene/Scene.h"
#include "Scene/TargetNames.h"

namespace zadaradud::render {
namespace {

constexpr double kLongestSide = std::numeric_limits<std::int32_t>::max();
constexpr std::uint32_t kCoarsestAlignment = 64;
constexpr int kLongestChain = 16;

bool IsPositive(double value) { return std::isfinite(value) && value > 0; }

Extent2D Scaled(Extent2D size, double scale) { return {ScaledSide(size.width, scale), ScaledSide(size.height, scale)}; }

Extent2D LimitedTo(std::uint32_t maxDimension, Extent2D size) {
  const std::uint32_t longer = std::max(size.width, size.height);
  return maxDimension != 0 && maxDimension < longer ? Scaled(size, double(maxDimension) / longer) : size;
}

// The picture when it fills the surface, before any reduction.
Extent2D CoverPicture(const Scene& scene, Extent2D surface, double scale) {
  const Extent2D source = ResolveSceneSourceExtent(scene, surface);
  const PixelRect picture =
      ComputeZadaradudScalingLayout(ZadaradudScalingMode::Fill, source.width, source.height,
                                    InPoints(surface.width, scale), InPoints(surface.height, scale), scale, 1, 0.5, 0.5)
          .picture;
  return {static_cast<std::uint32_t>(std::max(picture.width, 1)),
          static_cast<std::uint32_t>(std::max(picture.height, 1))};
}

// A number as a fraction whose denominator is small enough to be of use.
std::optional<std::pair<std::uint64_t, std::uint64_t>> AsFraction(double value) {
  if (!IsPositive(value)) return std::nullopt;
  for (std::uint64_t denominator = 1; denominator <= kCoarsestAlignment; ++denominator) {
    const double product = value * double(denominator), numerator = std::round(product);
    if (numerator < 1 || numerator > kLongestSide) continue;
    if (std::abs(product - numerator) <= std::max(product, 1.0) * 1e-9)
      return std::pair(static_cast<std::uint64_t>(numerator), denominator);
  }
  return std::nullopt;
}

// The least number of the output's pixels that are whole texels of the target, and of those it takes its size from. 0
// when there is no small one.
std::uint64_t TargetAlignment(const Scene& scene, std::string_view name) {
  std::uint64_t numerator = 1, denominator = 1, alignment = 1;
  bool mipmapped = false;
  std::string_view at = scene.ResolveRenderTargetName(name);
  for (int links = 0; links < kLongestChain; ++links) {
    const SceneRenderTarget* const target = Find(scene.renderTargets, at);
    if (!target) return alignment;
    mipmapped = mipmapped || (target->mipmapped && target->mipLevels != 1);
    if (at == kOutputTarget) return mipmapped ? 0 : alignment;
    if (target->fixedResolution || !target->screenBound) return alignment;

    const auto scale = AsFraction(target->scale);
    if (!scale) return 0;
    numerator *= scale->first;
    denominator *= scale->second;
    const std::uint64_t common = std::gcd(numerator, denominator);
    numerator /= common;
    denominator /= common;
    alignment = std::lcm(alignment, denominator);
    if (alignment > kCoarsestAlignment || numerator > std::uint64_t(kLongestSide)) return 0;
    if (target->screenRoot) return mipmapped ? 0 : alignment;
    at = target->relativeTo;
  }
  return alignment;
}

// What is read of one axis of a raster when it is shown: texels from `start` up to `end`.
struct VisibleSpan {
  std::uint32_t start = 0, end = 0;
};
std::optional<VisibleSpan> Visible(const RasterAxisPlacement& place, std::uint32_t length) {
  if (!std::isfinite(place.origin) || !IsPositive(place.extent) || place.limit == 0) return VisibleSpan{0, length};
  const double first = std::max(std::ceil(place.origin - 0.5), 0.0);
  const double last = std::min(std::floor(place.origin + place.extent - 0.5), double(place.limit) - 1);
  if (last < first) return std::nullopt;
  // Smooth sampling reads the texels on both sides of a pixel's centre.
  constexpr double kTolerance = 1.0 / 512;
  const double texels = length / place.extent;
  const double start = std::floor(std::fma(first + 0.5 - place.origin, texels, -0.5) + kTolerance);
  const double end = std::floor(std::fma(last + 0.5 - place.origin, texels, -0.5) - kTolerance) + 2;
  return VisibleSpan{static_cast<std::uint32_t>(std::clamp(start, 0.0, double(length))),
                     static_cast<std::uint32_t>(std::clamp(end, 0.0, double(length)))};
}

struct AxisWindow {
  std::uint32_t offset = 0, length = 0;
};

AxisWindow FitAxis(std::uint32_t full, const RasterAxisPlacement& place, std::uint64_t alignment, bool margin) {
  const auto visible = Visible(place, full);
  if (!visible || full % alignment != 0 || visible->start >= visible->end) return {0, full};
  const std::uint64_t from = visible->start / alignment * alignment;
  const std::uint64_t to = std::min<std::uint64_t>((visible->end + alignment - 1) / alignment * alignment, full);
  std::uint64_t length = to - from;
  if (margin) length = std::max(length, alignment * ((visible->end + alignment - visible->start) / alignment + 1));
  if (length >= full) return {0, full};
  return {static_cast<std::uint32_t>(std::min(full - length, from)), static_cast<std::uint32_t>(length)};
}

std::optional<std::uint32_t> PlaceAxis(std::uint32_t length, std::uint32_t full, const RasterAxisPlacement& place,
                                       std::uint32_t alignment) {
  if (length >= full) return 0;
  const auto visible = Visible(place, full);
  if (!visible || alignment == 0 || visible->start >= visible->end) return std::nullopt;
  const std::uint32_t offset = std::min(full - length, visible->start / alignment * alignment);
  if (offset % alignment != 0 || offset + length < visible->end) return std::nullopt;
  return offset;
}

}  // namespace

double ClampedRenderScale(const Scene& scene) {
  return std::isfinite(scene.renderScale) ? std::clamp(scene.renderScale, 0.25, 1.0) : 1.0;
}

std::uint32_t ScaledSide(std::uint32_t side, double scale) {
  const double scaled = std::round((side == 0 ? 4 : side) * PositiveOr1(scale));
  return static_cast<std::uint32_t>(std::clamp(scaled, 4.0, kLongestSide));
}

Extent2D ResolveSceneSourceExtent(const Scene& scene, Extent2D surface) {
  surface = {std::max(surface.width, 1u), std::max(surface.height, 1u)};
  if (scene.followsSurface) return surface;
  const auto [canvasWidth, canvasHeight] = scene.canvasSize;
  if (canvasWidth > 0 && canvasHeight > 0) return {std::uint32_t(canvasWidth), std::uint32_t(canvasHeight)};
  if (const SceneRenderTarget* const output = Find(scene.renderTargets, kOutputTarget)) {
    const bool based = output->baseWidth > 0 && output->baseHeight > 0;
    const std::int32_t width = based ? output->baseWidth : output->width;
    const std::int32_t height = based ? output->baseHeight : output->height;
    if (width > 0 && height > 0) return {std::uint32_t(width), std::uint32_t(height)};
  }
  const auto [width, height] = scene.sceneSize;
  return width >= 3 && height >= 3 ? Extent2D{width, height} : surface;
}

Extent2D ResolveSceneCoverRaster(const Scene& scene, Extent2D surface, const SceneRasterSurface& raster, bool* shrunk) {
  const Extent2D wanted = Scaled(CoverPicture(scene, surface, raster.scale), ClampedRenderScale(scene));
  const Extent2D size = LimitedTo(raster.maxDimension, wanted);
  if (shrunk) *shrunk = size != wanted;
  return size;
}

std::uint32_t ScreenBoundWindowAlignment(const Scene& scene, const StringSet& targets) {
  std::uint64_t alignment = 1;
  for (const std::string& name : targets) {
    const std::uint64_t own = TargetAlignment(scene, name);
    if (own == 0) return 0;
    alignment = std::lcm(alignment, own);
    if (alignment > kCoarsestAlignment) return 0;
  }
  return static_cast<std::uint32_t>(alignment);
}

SceneRasterWindow FitSceneRasterWindow(Extent2D full, const RasterAxisPlacement& x, const RasterAxisPlacement& y,
                                       std::uint32_t alignment, bool margin) {
  if (alignment == 0) return {};
  const AxisWindow across = FitAxis(full.width, x, alignment, margin),
                   down = FitAxis(full.height, y, alignment, margin);
  return {full.width, full.height, across.offset, down.offset, across.length, down.length};
}

bool PlaceSceneRasterWindow(SceneRasterWindow& window, const RasterAxisPlacement& x, const RasterAxisPlacement& y,
                            std::uint32_t alignment) {
  const auto left = PlaceAxis(window.width, window.fullWidth, x, alignment);
  const auto top = PlaceAxis(window.height, window.fullHeight, y, alignment);
  if (!left || !top) return false;
  window.x = *left;
  window.y = *top;
  return true;
}

detail::ScreenBoundSizingPlan detail::PlanScreenBoundSizing(const Scene& scene, Extent2D surface,
                                                            const SceneRasterSurface& raster) {
  ScreenBoundSizingPlan plan{.source = ResolveSceneSourceExtent(scene, surface)};
  Extent2D base = plan.source;
  if (scene.resolution == SceneResolution::Screen && !scene.followsSurface) {
    plan.maxDimension = raster.maxDimension;
    if (scene.framed && raster.explicitSize.width != 0 && raster.explicitSize.height != 0) {
      plan.size = raster.explicitSize;
      return plan;
    }
    base = scene.framed ? surface : CoverPicture(scene, surface, raster.scale);
  }
  plan.size = LimitedTo(plan.maxDimension, Scaled(base, ClampedRenderScale(scene)));
  return plan;
}

void detail::SizeRecord(const ScreenBoundSizingPlan& plan, std::string_view name, SceneRenderTarget& target) {
  const bool unsized = target.baseWidth < 1 || target.baseHeight < 1;
  if (name == kOutputTarget) {
    if (unsized) {
      target.baseWidth = static_cast<std::int32_t>(plan.source.width);
      target.baseHeight = static_cast<std::int32_t>(plan.source.height);
    }
    target.width = static_cast<std::int32_t>(plan.size.width);
    target.height = static_cast<std::int32_t>(plan.size.height);
    return;
  }
  if (!target.screenBound || !target.screenRoot) return;

  const bool down = target.sizeRounding == SizeRounding::Down;
  const double shortest = down ? 2 : 4;
  const auto side = [&](std::uint32_t of) {
    const double scaled = (of == 0 ? shortest : of) * PositiveOr1(target.scale);
    return static_cast<std::int32_t>(
        std::clamp(down ? std::floor(scaled) : std::round(scaled), shortest, kLongestSide));
  };
  if (unsized) {
    target.baseWidth = side(plan.source.width);
    target.baseHeight = side(plan.source.height);
  }
  const auto limit = static_cast<std::int32_t>(plan.maxDimension == 0 ? kLongestSide : plan.maxDimension);
  target.width = std::min(side(plan.size.width), limit);
  target.height = std::min(side(plan.size.height), limit);
}

}  // namespace zadaradud::render
