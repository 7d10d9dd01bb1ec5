#pragma once

#include <cstdint>

#include "Scene/MetalRender/GpuContext.h"
#include "Scene/MetalRender/SurfaceState.h"

namespace zadaradud {
class Scene;
}
namespace zadaradud::rg {
class RenderGraph;
}

namespace zadaradud::render {

// The part of the scene's picture that is drawn when not all of it can be seen.
struct SceneRasterWindow {
  std::uint32_t fullWidth = 0, fullHeight = 0;
  std::uint32_t x = 0, y = 0, width = 0, height = 0;  // all 0: the whole picture

  bool cropped() const { return width != 0 && height != 0 && (width < fullWidth || height < fullHeight); }
};

}  // namespace zadaradud::render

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

  // After the surface or the placement of the picture changed. May leave resizePending() set. True when what was drawn
  // for the old window is of no use any more.
  bool refreshFraming(Scene& scene, bool compiled);
  // Before every frame: follows the switch that the host program may have turned.
  bool followFramingSwitch(Scene& scene, bool compiled);

  bool usesDisplayFraming(const Scene& scene) const;
  bool resizePending() const { return resizePending_; }
  void setResizePending() { resizePending_ = true; }
  const render::SceneRasterWindow& window() const { return window_; }
  std::uint32_t renderWidth() const { return renderWidth_; }
  std::uint32_t renderHeight() const { return renderHeight_; }

 private:
  const GpuContext& gpu_;
  const SurfaceState& surface_;
  render::SceneRasterWindow window_;
  std::uint32_t alignment_ = 0;  // window edges lie at its multiples; 0: no window is possible
  std::uint32_t renderWidth_ = 1, renderHeight_ = 1;
  bool resizePending_ = false;
  bool widened_ = false;  // the picture was moved once, so windows get a margin
  bool windowApplies_ = false;
  bool framingEnabled_ = false;
};

}  // namespace zadaradud::metal
