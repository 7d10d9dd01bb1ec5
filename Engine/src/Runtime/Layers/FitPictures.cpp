#include "Runtime/Layers/FitPictures.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "Runtime/Layers/LayerFlags.h"
#include "Runtime/Layers/StretchMesh.h"
#include "Runtime/SceneChanges.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/FitTexture.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneNode.h"
#include "Scene/TargetNames.h"

namespace zadaradud {
namespace {

// The renderer scales width and height, and restores them from the base.
Vector2i UnscaledSize(const SceneRenderTarget& target) {
  return {target.baseWidth > 0 ? target.baseWidth : target.width,
          target.baseHeight > 0 ? target.baseHeight : target.height};
}

Vector2i PixelsOf(const Vector2f& size) {
  const auto side = [](float units) {
    return static_cast<int>(std::clamp<double>(std::round(units), 1, std::numeric_limits<int>::max()));
  };
  return FitTexture({side(size.x()), side(size.y())});
}

void FitEffects(SceneRuntimeContext& context, SceneCamera& camera, const Vector2f& size, const Vector2f& factor) {
  const SceneImageEffectLayer& chain = *camera.effectLayer;
  if (const auto result = StretchMesh(chain.FinalMesh(), factor)) chain.FinalMesh().submeshes = result->submeshes;
  for (const std::string& name : {chain.FirstTarget(), chain.SecondTarget()})
    if (SceneRenderTarget* const target = context.scene->FindRenderTarget(name))
      FitTarget(context, *target, PixelsOf(size));
  FitCamera(camera, size);
  context.changes->MarkSceneGraphMutated("layer-size");
}

}  // namespace

void FitCamera(SceneCamera& camera, const Vector2f& size) {
  camera.projection.width = size.x();
  camera.projection.height = size.y();
  camera.projection.aspect = std::max(camera.projection.width, 1.0) / std::max(camera.projection.height, 1.0);
  camera.Update();
}

void FitTarget(SceneRuntimeContext& context, SceneRenderTarget& target, const Vector2i& pixels) {
  if (target.screenBound || UnscaledSize(target) == pixels) return;
  target.width = target.baseWidth = pixels.x();
  target.height = target.baseHeight = pixels.y();
  context.changes->MarkRenderTargetsResized("layer-size");
}

SceneCamera* FitComposite(SceneRuntimeContext& context, const SceneNode& node, const Vector2f& size,
                          const Vector2i& pixels) {
  Scene* const scene = context.scene;
  SceneCamera* const camera =
      scene && node.hasLayerComposite ? scene->FindCamera(LayerCompositeCamera(node.id)) : nullptr;
  if (!camera) return nullptr;
  FitCamera(*camera, size);
  if (SceneRenderTarget* const target = scene->FindRenderTarget(LayerCompositeTargetKey(node.id)))
    FitTarget(context, *target, pixels);
  return camera;
}

void FitImageLayer(SceneRuntimeContext& context, std::string_view layer, const SceneNode& node, const Vector2f& size,
                   const Vector2f& factor) {
  FitComposite(context, node, size, PixelsOf(size));
  SceneCamera* const camera = context.scene ? context.scene->FindCamera(node.camera) : nullptr;
  if (camera && camera->effectLayer && context.flags->ShowsBackground(layer))
    FitEffects(context, *camera, size, factor);
}

}  // namespace zadaradud
