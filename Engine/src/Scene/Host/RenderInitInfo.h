#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "Platform/Gpu/Layer.h"
#include "Scene/Host/PosterMailbox.h"

namespace zadaradud {

// The surface that the host hands over for a wallpaper. Copies share the layer and the mailbox.
struct RenderInitInfo {
  gpu::Ref<gpu::Layer> layer;
  std::uint16_t width = 0, height = 0;              // in pixels
  std::uint16_t renderWidth = 0, renderHeight = 0;  // that the picture is drawn at
  double scale = 1;                                 // pixels per point
  bool hdr = false;                                 // may be brighter than white
  std::uint32_t displayId = 0;
  std::function<void()> displayChanged;  // set by the render thread
  std::shared_ptr<PosterMailbox> posters;
};

// A render size of 0 x 0 means the surface's own; a scale that makes no sense means 1.
RenderInitInfo make_surface_info(gpu::Ref<gpu::Layer> layer, std::uint16_t width, std::uint16_t height,
                                 std::uint16_t renderWidth, std::uint16_t renderHeight, double scale, bool hdr,
                                 std::uint32_t displayId);

}  // namespace zadaradud
