// From the size of a surface to the sizes that a scene is drawn in. Plain functions; all sizes are in pixels.
#pragma once

#include <cstdint>

#include "Utils/StringMap.h"

namespace zadaradud {

class Scene;
struct SceneRenderTarget;

struct Extent2D {
  std::uint32_t width = 0, height = 0;
  bool operator==(const Extent2D&) const = default;
};

namespace render {

// The part of the scene's picture that is drawn when not all of it can be seen.
struct SceneRasterWindow {
  std::uint32_t fullWidth = 0, fullHeight = 0;
  std::uint32_t x = 0, y = 0, width = 0, height = 0;  // all 0: the whole picture

  bool cropped() const { return width != 0 && height != 0 && (width < fullWidth || height < fullHeight); }
  bool operator==(const SceneRasterWindow&) const = default;
};

struct SceneRasterSurface {
  double scale = 1;                // pixels per point
  std::uint32_t maxDimension = 0;  // the longest side that a texture may have; 0 for no limit
  Extent2D explicitSize;           // in place of a size worked out from the surface; 0 x 0 for none
};

// Where the picture lies along one axis of the surface.
struct RasterAxisPlacement {
  double origin = 0, extent = 0;
  std::uint32_t limit = 0;  // of the surface
};

// The scene's own render scale, brought into its range.
double ClampedRenderScale(const Scene& scene);
// Halves are rounded up, and no side gets shorter than 4.
std::uint32_t ScaledSide(std::uint32_t side, double scale);

// The size that the scene was made for.
Extent2D ResolveSceneSourceExtent(const Scene& scene, Extent2D surface);

// The size at which the scene's picture covers the surface pixel by pixel. `shrunk` tells when the device's limit was
// in the way.
Extent2D ResolveSceneCoverRaster(const Scene& scene, Extent2D surface, const SceneRasterSurface& raster,
                                 bool* shrunk = nullptr);

// A window into the picture whose edges lie at whole texels of every target that the passes name. The answer is the
// multiple that the edges must keep to; 0 when there is none, and the whole picture has to be drawn.
std::uint32_t ScreenBoundWindowAlignment(const Scene& scene, const StringSet& targets);

// A window that covers what shows under these placements. `margin` leaves room to move it.
SceneRasterWindow FitSceneRasterWindow(Extent2D full, const RasterAxisPlacement& x, const RasterAxisPlacement& y,
                                       std::uint32_t alignment, bool margin);
// Moves a window to where it covers what shows; false, and nothing moved, when it is too small for that.
bool PlaceSceneRasterWindow(SceneRasterWindow& window, const RasterAxisPlacement& x, const RasterAxisPlacement& y,
                            std::uint32_t alignment);

namespace detail {

struct ScreenBoundSizingPlan {
  Extent2D source;                 // the size that the scene was made for
  Extent2D size;                   // the size it is drawn in
  std::uint32_t maxDimension = 0;  // 0 for no limit
};

ScreenBoundSizingPlan PlanScreenBoundSizing(const Scene& scene, Extent2D surface, const SceneRasterSurface& raster);

// Sizes the scene's output, and the targets that follow it directly. The others are left alone.
void SizeRecord(const ScreenBoundSizingPlan& plan, std::string_view name, SceneRenderTarget& target);

}  // namespace detail

}  // namespace render
}  // namespace zadaradud
