#pragma once

#include <cstdint>

#include "Scene/MetalRender/GpuContext.h"
#include "Scene/MetalRender/Surface/SurfaceState.h"
#include "Scene/MetalRender/Targets/SceneRaster.h"
#include "Scene/SurfaceView.h"

namespace zadaradud::rg {
class RenderGraph;
}

namespace zadaradud::metal {

// Where the scene's picture lies on an output of that many pixels.
ZadaradudScalingLayout SceneScalingLayout(const SurfaceState& surface, const Scene& scene, std::uint32_t width,
                                          std::uint32_t height);

// Gives every render target of a scene its size in pixels, and chooses the part of the picture that is worth drawing.
// On the render thread.
class TargetSizing {
 public:
  TargetSizing(const GpuContext& gpu, const SurfaceState& surface) : gpu_(gpu), surface_(surface) {}

  // With every compilation, before resolve().
  void alignWindow(const Scene& scene, const rg::RenderGraph& graph);
  void resolve(Scene& scene);

  // After the placement of the picture changed. May leave resizePending() set. True when the scene lies
  // elsewhere in its picture now: nothing that was drawn before is of use.
  bool refreshFraming(Scene& scene);
  // Before every frame: follows the switch that the host program may have turned.
  bool followFramingSwitch(Scene& scene);

  SurfaceView surfaceOf(const Scene& scene) const;  // where its picture lies
  bool usesDisplayFraming(const Scene& scene) const;
  bool resizePending() const { return resizePending_; }
  void setResizePending() { resizePending_ = true; }
  const render::SceneRasterWindow& window() const { return window_; }
  std::uint32_t renderWidth() const { return render_.width; }
  std::uint32_t renderHeight() const { return render_.height; }
  double sceneScale(const Scene& scene) const;  // at which the whole scene is drawn, or would be

 private:
  struct Placement {
    render::RasterAxisPlacement x, y;
  };

  Extent2D surfaceSize() const { return {surface_.width, surface_.height}; }
  render::SceneRasterSurface rasterSurface() const;
  Placement placement(const Scene& scene, double factor) const;
  bool windowApplies(const Scene& scene) const;
  bool moved() const { return surface_.framingX != 0.5 || surface_.framingY != 0.5; }
  render::SceneRasterWindow planWindow(const Scene& scene) const;
  void followPlacement(const Scene& scene);
  bool frameScene(Scene& scene) const;

  const GpuContext& gpu_;
  const SurfaceState& surface_;
  render::SceneRasterWindow window_;
  std::uint32_t alignment_ = 0;  // window edges lie at its multiples; 0: no window is possible
  Extent2D render_{1, 1};        // of the scene's output
  bool resizePending_ = false;
  bool widened_ = false;  // the picture was moved once, so windows get a margin
  bool windowApplied_ = false;
  bool needsWholePicture_ = false;
  bool framingEnabled_ = false;
};

}  // namespace zadaradud::metal
