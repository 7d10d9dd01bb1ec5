#include "Scene/MetalRender/Textures/SmallPictures.h"

#include <algorithm>
#include <cmath>

#include "Scene/DrawnPlace.h"
#include "Scene/MetalRender/Passes/ScenePassDescription.h"
#include "Scene/RenderGraph/DrawPass.h"
#include "Scene/RenderGraph/RenderGraph.h"
#include "Scene/SceneCamera.h"
#include "Scene/SceneImageEffectLayer.h"
#include "Scene/SceneNode.h"
#include "Scene/TargetNames.h"

namespace zadaradud::metal {
namespace {

// The effects that end with this draw; none for other draws.
const SceneImageEffectLayer* EndedChain(const Scene& scene, const SceneNode* node, const SceneNode* layer) {
  if (!node || !layer || node == layer || layer->camera.empty()) return nullptr;
  const SceneCamera* const camera = scene.FindCamera(layer->camera);
  const SceneImageEffectLayer* const chain = camera ? camera->effectLayer.get() : nullptr;
  return chain && chain->ResolvedFinalRenderNode() == node ? chain : nullptr;
}

bool Has(const ScenePassDescription& pass, std::string_view combo) {
  return std::ranges::binary_search(pass.node->mesh->materials[pass.materialIndex]->defines, combo);
}

// An image layer or particles, as they are. A puppet's limbs lie beside each other in one picture, and would run into
// each other in a small one.
bool IsWholePicture(const ScenePassDescription& pass) {
  return pass.name.starts_with("genericimage") ? !Has(pass, "SKINNING") : pass.name.starts_with("genericparticle");
}

// The GPU goes by the side that is made smallest, and would blur the other.
bool IsSqueezed(const ScenePassDescription& pass) {
  if (Has(pass, "TRAILRENDERER")) return true;
  const SceneNode& layer = *pass.node;
  const Matrix4d world = layer.WorldTrans();
  const auto length = [&](int column) { return std::hypot(world(0, column), world(1, column), world(2, column)); };
  constexpr double kHardly = 1.5;
  return length(0) > kHardly * length(1) || length(1) > kHardly * length(0);
}

bool IsPictureOf(const SceneImageEffectLayer& chain, std::string_view target) {
  return target == chain.FirstTarget() || target == chain.SecondTarget();
}

// Texels of the target that meet in a pixel of the screen, along the side where they are more. Not many more than along
// the other, which the smaller levels would blur: a thin line's picture may be as high as the scene's.
double TexelsPerPixel(const Scene& scene, const SceneNode& layer, const SceneImageEffectLayer& chain,
                      const SceneRenderTarget& target) {
  const SceneRenderTarget* const output = scene.FindRenderTarget(kOutputTarget);
  const auto [matrix, camera] = DrawnPlaceOf(scene, layer);
  if (!camera || !output) return 1;
  const Matrix4d toPicture = camera->GetViewProjectionMatrix() * matrix;
  const auto pixelOf = [&](double x, double y) -> Vector2d {
    const Vector4d clip = toPicture * Vector4d{chain.area.centre.x() + x, chain.area.centre.y() + y, 0, 1};
    return {clip.x() / clip.w() / 2 * output->width * scene.rasterWindow[0],
            clip.y() / clip.w() / 2 * output->height * scene.rasterWindow[1]};
  };
  const double halfWidth = chain.area.size.x() / 2, halfHeight = chain.area.size.y() / 2;
  const Vector2d across = pixelOf(halfWidth, 0) - pixelOf(-halfWidth, 0);
  const Vector2d down = pixelOf(0, halfHeight) - pixelOf(0, -halfHeight);
  const auto [less, more] =
      std::minmax({target.width / std::hypot(across.x(), across.y()), target.height / std::hypot(down.x(), down.y())});
  return std::min(more, 2 * less);
}

// One for each time that half the size is still too large.
std::uint32_t LevelsFor(double texelsPerPixel, const SceneRenderTarget& target) {
  if (!std::isfinite(texelsPerPixel) || texelsPerPixel <= 2) return 1;
  const double most = std::floor(std::log2(std::max({target.width, target.height, 1}))) + 1;
  return static_cast<std::uint32_t>(std::min(std::ceil(std::log2(texelsPerPixel)), most));
}

}  // namespace

bool ShowsTexture(const Scene& scene, const ScenePassDescription& pass, std::size_t slot) {
  if (pass.kind != MetalPassKind::Draw || slot >= pass.textures.size()) return false;
  if (pass.node == pass.layerNode) return slot == 0 && IsWholePicture(pass) && !IsSqueezed(pass);
  const SceneImageEffectLayer* const chain = EndedChain(scene, pass.node, pass.layerNode);
  return chain && IsPictureOf(*chain, pass.textures[slot]);
}

void GiveLevelsToSmallPictures(Scene& scene, const rg::RenderGraph& graph) {
  for (auto& [name, target] : scene.renderTargets)
    if (!target.mipmapped) target.mipLevels = 1;
  for (const std::size_t id : graph.topologicalOrder()) {
    const auto* const draw = dynamic_cast<const rg::DrawPass*>(graph.getPass(id));
    const SceneNode* const layer = draw ? draw->desc.layerNode : nullptr;
    const SceneImageEffectLayer* const chain = draw ? EndedChain(scene, draw->desc.node, layer) : nullptr;
    if (!chain) continue;
    for (const std::string& texture : draw->desc.textures) {
      SceneRenderTarget* const target = IsPictureOf(*chain, texture) ? scene.FindRenderTarget(texture) : nullptr;
      if (!target || target->sample.minFilter == TextureFilter::Nearest) continue;
      // Several layers may show one target.
      target->mipLevels =
          std::max(target->mipLevels, LevelsFor(TexelsPerPixel(scene, *layer, *chain, *target), *target));
    }
  }
}

}  // namespace zadaradud::metal
