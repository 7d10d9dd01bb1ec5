#include <algorithm>

#include "Scene/MetalRender/MetalRender.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"

namespace zadaradud::render {

void ApplyCameraFillMode(Scene& scene, FillMode mode, std::uint32_t width, std::uint32_t height) {
  SceneCamera* ortho = scene.FindCamera("global");
  SceneCamera* perspective = scene.FindCamera("global_perspective");
  if (width == 0 || height == 0 || !ortho || !perspective) return;

  double viewWidth = std::max(scene.canvasSize[0], 1), viewHeight = std::max(scene.canvasSize[1], 1);
  double aspect = viewWidth / viewHeight;
  if (mode != FillMode::Canvas) {
    const double surface = double(width) / height;
    const bool adjustHeight = mode == FillMode::Fit ? aspect > surface : aspect < surface;
    if (adjustHeight)
      viewHeight = viewWidth / surface;
    else
      viewWidth = surface * viewHeight;
    aspect = surface;
  }

  ortho->projection.width = viewWidth;
  ortho->projection.height = viewHeight;
  ortho->projection.aspect = std::max(viewWidth, 1.0) / std::max(viewHeight, 1.0);
  perspective->projection.aspect = aspect;
  if (!scene.usesPerspectiveCamera) FitCanvasPerspective(*perspective, *ortho);
  ortho->Update();
  perspective->Update();
}

}  // namespace zadaradud::render
