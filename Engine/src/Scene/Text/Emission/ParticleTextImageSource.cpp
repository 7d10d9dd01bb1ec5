#include "Scene/Text/Emission/ParticleTextImageSource.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "Scene/DrawnPlace.h"
#include "Scene/Particle/Pictures/ParticleLayerImageSource.h"

namespace zadaradud {
namespace {

bool IsSide(double side) { return side >= 1 && side <= std::numeric_limits<std::int32_t>::max(); }

void Follow(ParticleLayerImageSource& source, const Scene& scene, const SceneNode& node,
            const TextLayerRenderFrame& frame) {
  const TextLayerRenderBounds& b = frame.bounds;
  source.transform = node.WorldTrans();
  source.drawnAside = DrawnAside(scene, node);
  source.size = {double{b.right} - b.left, double{b.top} - b.bottom};
  source.centre = frame.center.Cast<double>();
  source.surfaces.front().size = frame.size.Cast<int>();
}

// A quarter of the card, after that was made to fit a large screen.
Vector2i PictureSize(const Vector2i& card) {
  if (card.x() <= 0 || card.y() <= 0) return {};
  const double shrink = std::min({3840.0 / card.x(), 1.0, 2160.0 / card.y()});
  const auto quarter = [shrink](int side) { return std::max(static_cast<int>(shrink * side) / 4, 1); };
  return {quarter(card.x()), quarter(card.y())};
}

}  // namespace

std::shared_ptr<ParticleLayerImageSource> MakeParticleTextImageSource(const Scene& scene, std::weak_ptr<SceneNode> node,
                                                                      TextFrameOf frameOf, TextImageOf imageOf) {
  auto made = std::make_shared<ParticleLayerImageSource>();
  made->surfaces.emplace_back().fixedSize = true;
  made->size = {};
  made->update = [&scene, node = std::move(node), frameOf = std::move(frameOf)](ParticleLayerImageSource& source) {
    const std::shared_ptr<SceneNode> layer = node.lock();
    const std::optional<TextLayerRenderFrame> frame = layer && frameOf ? frameOf() : std::nullopt;
    source.enabled = frame && IsSide(frame->size.x()) && IsSide(frame->size.y());
    if (source.enabled) Follow(source, scene, *layer, *frame);
  };
  made->beforeRebuild = [imageOf = std::move(imageOf)](ParticleLayerImageSource& source) {
    ParticleImageSurface& surface = source.surfaces.front();
    const Vector2i size = PictureSize(surface.size);
    surface.image = imageOf ? imageOf(size.x(), size.y()) : nullptr;
  };
  made->afterRebuild = [](ParticleLayerImageSource& source) { source.surfaces.front().image.reset(); };
  return made;
}

}  // namespace zadaradud
