#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

namespace zadaradud {

// How the scene's picture fills a surface of another shape.
enum class ZadaradudScalingMode : std::uint8_t {
  None = 0,     // the picture keeps its size in points
  Stretch = 1,  // each axis on its own
  Fit = 2,      // all of the picture shows
  Fill = 3,     // nothing of the surface is left free
  FitOverBackdrop = 4,
};

std::optional<ZadaradudScalingMode> ZadaradudScalingModeFromValue(std::int64_t value);

// Which part of the scene shows when it is larger than the surface, from 0 to 1.
struct ZadaradudFraming {
  double panX = 0.5;
  double panY = 0.5;
};

// In pixels, y grows downward.
struct PixelRect {
  std::int32_t x = 0, y = 0, width = 0, height = 0;
  bool operator==(const PixelRect&) const = default;
};

struct ZadaradudScalingLayout {
  double sourceWidth = 1, sourceHeight = 1;  // the picture, in its pixels
  double outputWidth = 1, outputHeight = 1;  // the surface, in points
  double scaleX = 1, scaleY = 1;             // points per pixel of the picture

  // On the surface, in its pixels. A picture too large to count in them ends at the largest number.
  PixelRect picture;
  PixelRect output;  // all of the surface

  // Of FitOverBackdrop only: where the blurred picture goes, and whether anything of it can be seen.
  PixelRect cover;
  bool surroundVisible = false;
};

// What stands for a scale or factor, and for a framing, that makes no sense: 1 and the middle.
double PositiveOr1(double value);
double FramingOrMiddle(double value);

// A side of the surface in points of `scale` pixels each.
std::uint32_t InPoints(std::uint32_t pixels, double scale);

// Places a picture (source, in pixels) on a surface (output, in points of `scale` pixels each). `factor` enlarges it,
// and the framing chooses from 0 to 1 what free space lies left of and above it, or what is cut off there.
ZadaradudScalingLayout ComputeZadaradudScalingLayout(ZadaradudScalingMode mode, std::uint32_t sourceWidth,
                                                     std::uint32_t sourceHeight, std::uint32_t outputWidth,
                                                     std::uint32_t outputHeight, double scale, double factor,
                                                     double framingX, double framingY);

// What `inner` leaves free of `outer`.
struct SurroundBands {
  std::array<PixelRect, 4> rects;  // of top, bottom, left and right, those that exist
  std::int32_t count = 0;

  std::span<const PixelRect> all() const { return {rects.data(), static_cast<std::size_t>(count)}; }
  bool operator==(const SurroundBands&) const = default;
};

SurroundBands ComputeSurroundBands(const PixelRect& outer, const PixelRect& inner);

}  // namespace zadaradud
