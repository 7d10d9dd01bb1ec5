#include "Scene/Parse/Layers/LayerTargets.h"

#include <string>

#include "Scene/FitTexture.h"
#include "Scene/Parse/Materials/MaterialTextures.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/wpscene/WPImageObject.h"
#include "Scene/Scene.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneNode.h"
#include "Scene/TargetNames.h"

namespace zadaradud {

SceneRenderTarget LayerRenderTarget(const Scene& scene, const Vector2i& size, bool clampUvs, TextureFilter filter) {
  const TextureWrap wrap = clampUvs ? TextureWrap::Clamp : TextureWrap::Repeat;
  SceneRenderTarget target;
  const Vector2i stored = FitTexture(size);
  target.width = stored.x();
  target.height = stored.y();
  target.clearOnFirstUse = true;
  target.sample = {wrap, wrap, filter, filter};
  target.format = scene.hdr ? TextureFormat::Rgba16f : TextureFormat::Rgba8;
  return target;
}

std::shared_ptr<SceneCamera> MakeLayerCamera() {
  auto camera = std::make_shared<SceneCamera>();
  camera->projection.nearZ = -1;
  camera->projection.farZ = 1;
  return camera;
}

TextureFilter LayerRenderTargetFilter(ParseContext& ctx, const wpscene::WPImageObject& object) {
  if (object.nointerpolation) return TextureFilter::Nearest;
  const std::vector<std::string>& textures = object.material.textures;
  if (textures.empty() || textures[0].empty() || NamesRenderTarget(textures[0])) return TextureFilter::Linear;
  const ImageHeader& header = TextureHeaderOf(ctx, textures[0]);
  return header.textureWidth > 0 && header.textureHeight > 0 ? header.sample.magFilter : TextureFilter::Linear;
}

SceneCamera& RegisterLayerComposite(ParseContext& ctx, std::int32_t layerId, SceneNode& node, const Vector2i& size,
                                    bool clampUvs, const std::shared_ptr<SceneNode>& cameraNode, TextureFilter filter) {
  Scene& scene = *ctx.scene;
  node.hasLayerComposite = true;
  scene.renderTargets.try_emplace(LayerCompositeTargetKey(layerId), LayerRenderTarget(scene, size, clampUvs, filter));

  const std::shared_ptr<SceneCamera> camera = MakeLayerCamera();
  camera->noParallax = true;
  camera->AttatchNode(cameraNode);
  scene.cameras[LayerCompositeCamera(layerId)] = camera;
  return *camera;
}

}  // namespace zadaradud
