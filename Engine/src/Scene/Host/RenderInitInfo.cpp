#include "Scene/Host/RenderInitInfo.h"

#include <cmath>
#include <utility>

#include "Scene/MetalRender/Surface/MetalPosterCapture.h"

namespace zadaradud {

RenderInitInfo make_surface_info(gpu::Ref<gpu::Layer> layer, std::uint16_t width, std::uint16_t height,
                                 std::uint16_t renderWidth, std::uint16_t renderHeight, double scale, bool hdr,
                                 std::uint32_t displayId) {
  RenderInitInfo info;
  info.posters = std::make_shared<PosterMailbox>(layer);
  info.posters->start(std::uint64_t{width} * height * 4 > metal::MetalPosterCapture::kMostBytes);
  info.layer = std::move(layer);
  info.width = width;
  info.height = height;
  const bool ownSize = renderWidth == 0 && renderHeight == 0;
  info.renderWidth = ownSize ? width : renderWidth;
  info.renderHeight = ownSize ? height : renderHeight;
  info.scale = std::isfinite(scale) && scale > 0 ? scale : 1;
  info.hdr = hdr;
  info.displayId = displayId;
  return info;
}

}  // namespace zadaradud
