#include <algorithm>
#include <cstdint>
#include <utility>

#include "Runtime/Layers/LayerTransforms.h"
#include "Runtime/Layers/NodeRegistry.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/Layers/ImageLayer.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/Textures/RuntimeImageSource.h"
#include "Scene/Particle/Pictures/TexelRgba.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"
#include "Scene/TargetNames.h"

namespace zadaradud {
namespace {

constexpr int kMostCells = 256;  // a side

bool HasAlpha(TextureFormat format) {
  return format == TextureFormat::Rgba8 || format == TextureFormat::Dxt3 || format == TextureFormat::Dxt5;
}

// Empty for a picture whose outline changes or can't be read.
NodeHitMask MaskOf(const Image& image) {
  const ImageHeader& header = image.header;
  if (header.isClip || header.isSpriteSheet || !HasAlpha(header.format)) return {};
  if (image.slots.empty() || image.slots[0].levels.empty()) return {};
  const ImageData& level = image.slots[0].levels[0];
  if (!level.pixels || level.width <= 0 || level.height <= 0) return {};

  const int width = std::clamp(image.slots[0].width, 1, level.width);
  const int height = std::clamp(image.slots[0].height, 1, level.height);
  const int step = (std::max(width, height) + kMostCells - 1) / kMostCells;
  const int half = (std::max(width, height) + kMostCells - 1) / (2 * kMostCells);
  NodeHitMask mask;
  mask.width = static_cast<std::uint32_t>((width + step - 1) / step);
  mask.height = static_cast<std::uint32_t>((height + step - 1) / step);
  mask.cells.reserve(std::size_t(mask.width) * mask.height);
  const auto alphaAt = [&](int x, int y) {
    return static_cast<std::uint8_t>(TexelRgba(level, header.format, x, y) >> 24);
  };
  for (int y = half; mask.cells.size() < std::size_t(mask.width) * mask.height; y += step)
    for (std::uint32_t column = 0; column < mask.width; ++column)
      mask.cells.push_back(
          alphaAt(std::min(width - 1, half + step * static_cast<int>(column)), std::min(height - 1, y)));
  return mask;
}

bool IsDrawn(const ImageLayer& layer, const std::string& texture) {
  if (layer.materials.empty()) return false;
  const std::vector<std::string>& textures = layer.materials.front()->textures;
  return std::ranges::find(textures, texture) != textures.end();
}

}  // namespace

void RegisterCursorHitMask(ParseContext& ctx, const ImageLayer& layer) {
  const Scene& scene = *ctx.scene;
  const std::vector<std::string>& textures = layer.object.material.textures;
  if (!scene.runtime || !scene.imageSource || !layer.handlesCursor || !layer.object.puppet.empty()) return;
  if (textures.empty() || textures[0].empty() || NamesRenderTarget(textures[0])) return;
  const SceneTexture* const known = Find(scene.textures, textures[0]);
  if (known && (known->isClip || known->spriteAnimated)) return;

  const auto registerMask = [&runtime = *scene.runtime, name = layer.plan.name](const Image& image) {
    if (NodeHitMask mask = MaskOf(image); !mask.cells.empty())
      runtime.layers->RegisterNodeHitMask(name, std::move(mask));
  };
  // The renderer decodes the picture before the layer is first seen. A scene that runs already may have it by now, and
  // a hidden layer hears the cursor without being drawn.
  auto* const images = dynamic_cast<RuntimeImageSource*>(scene.imageSource.get());
  const auto decodeNow = [registerMask, source = scene.imageSource.get(), picture = textures[0]] {
    if (const std::shared_ptr<Image> image = source->Parse(picture)) registerMask(*image);
  };
  if (!images || ctx.runtimeBuild || !IsDrawn(layer, textures[0])) return decodeNow();
  ctx.finishWork.push_back([=, node = scene.runtime->nodes->FindNode(layer.plan.name), picture = textures[0]] {
    if (!node || node->VisibleInTree())
      images->LookAtNextParse(picture, registerMask);
    else
      decodeNow();
  });
}

}  // namespace zadaradud
