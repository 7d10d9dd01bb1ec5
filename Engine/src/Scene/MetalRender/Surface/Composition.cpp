#include "Scene/MetalRender/Surface/Composition.h"

#include <algorithm>

#include "Scene/MetalRender/Surface/Upscaling.h"
#include "Scene/Scene.h"

namespace zadaradud::metal {
namespace {

// The part of a span that lies on the target.
struct Span {
  std::uint32_t start = 0, length = 0;
};
Span OnTarget(std::int64_t start, std::int64_t length, std::uint32_t limit) {
  const std::int64_t from = std::clamp<std::int64_t>(start, 0, limit);
  const std::int64_t to = std::clamp<std::int64_t>(start + length, from, limit);
  return {static_cast<std::uint32_t>(from), static_cast<std::uint32_t>(to - from)};
}

}  // namespace

Composition PlanComposition(const SurfaceState& surface, const Scene& scene, const render::SceneRasterWindow& window,
                            std::uint32_t targetWidth, std::uint32_t targetHeight) {
  const ZadaradudScalingLayout layout = SceneScalingLayout(surface, scene, targetWidth, targetHeight);
  const PixelRect& picture = layout.picture;
  PixelRect shown = layout.output;
  Composition plan{.x = double(picture.x),
                   .y = double(picture.y),
                   .width = double(picture.width),
                   .height = double(picture.height),
                   .flipped = surface.horizontalFlip,
                   .linear = scene.hdrOutput};

  if (scene.framed && window.cropped()) {
    const double scaleX = plan.width / window.fullWidth, scaleY = plan.height / window.fullHeight;
    const double left = surface.horizontalFlip ? double(window.fullWidth) - window.x - window.width : window.x;
    plan.x += left * scaleX;
    plan.y += window.y * scaleY;
    plan.width = window.width * scaleX;
    plan.height = window.height * scaleY;
  } else if (scene.framed) {
    // It was drawn for the whole surface: the cameras have put the scene where it belongs.
    shown = picture;
    plan.x = plan.y = 0;
    plan.width = targetWidth;
    plan.height = targetHeight;
  }
  plan.width = std::max(plan.width, 1.0);
  plan.height = std::max(plan.height, 1.0);

  const Span across = OnTarget(shown.x, shown.width, targetWidth);
  const Span down = OnTarget(shown.y, shown.height, targetHeight);
  plan.scissorX = across.start;
  plan.scissorWidth = across.length;
  plan.scissorY = down.start;
  plan.scissorHeight = down.length;
  if (surface.scalingMode != ZadaradudScalingMode::FitOverBackdrop) plan.border = scene.borderColor;
  if (layout.surroundVisible && !scene.framed) {
    plan.bands = ComputeSurroundBands({0, 0, std::int32_t(across.length), std::int32_t(down.length)}, picture);
    plan.cover = layout.cover;
  }
  if (MetalUpscalingEnabled()) plan.upscaledFrom = render::ClampedRenderScale(scene);
  return plan;
}

}  // namespace zadaradud::metal
