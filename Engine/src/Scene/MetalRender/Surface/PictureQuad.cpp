#include "Scene/MetalRender/Surface/PictureQuad.h"

#include <algorithm>

namespace zadaradud::metal {
namespace {

// What of a side of the picture lies on the target, from 0 to 1.
struct Share {
  double from = 0, to = 1;
};
Share VisibleShare(double origin, double extent, std::uint32_t limit) {
  const double from = std::clamp(-origin / extent, 0.0, 1.0);
  return {from, std::clamp((limit - origin) / extent, from, 1.0)};
}

}  // namespace

void SetVisiblePart(gpu::RenderEncoder& encoder, const PicturePlace& place, const gpu::TextureDesc& target) {
  const Share across = VisibleShare(place.x, place.width, target.width);
  const Share down = VisibleShare(place.y, place.height, target.height);
  encoder.setViewport(place.x + across.from * place.width, place.y + down.from * place.height,
                      (across.to - across.from) * place.width, (down.to - down.from) * place.height);
  PictureCorners corners = kPresentVertices;
  for (std::size_t i = 0; i < corners.size(); i += 4) {
    const double u = corners[i + 2] == 0 ? across.from : across.to;
    corners[i + 2] = static_cast<float>(place.flipped ? 1 - u : u);
    corners[i + 3] = static_cast<float>(corners[i + 3] == 0 ? down.from : down.to);
  }
  encoder.setBytes(gpu::Stage::Vertex, std::as_bytes(std::span(corners)), 0);
}

bool IsLinearFormat(gpu::Format format) {
  return format == gpu::Format::RGBA8_sRGB || format == gpu::Format::BGRA8_sRGB || format == gpu::Format::RGBA16F;
}

}  // namespace zadaradud::metal
