#pragma once

#include <cstdint>

#include "Platform/Gpu/Layer.h"
#include "Scene/MetalRender/Surface/ScalingLayout.h"

namespace zadaradud::metal {

// The surface that the picture goes to, and how the host wants it placed there.
struct SurfaceState {
  gpu::Ref<gpu::Layer> layer;
  gpu::Format format = gpu::Format::BGRA8;  // of its drawables
  std::uint32_t width = 0, height = 0;      // in pixels; 0 until known
  double contentScale = 1;                  // pixels per point

  ZadaradudScalingMode scalingMode = ZadaradudScalingMode::None;
  double scalingFactor = 1;               // above 0
  double framingX = 0.5, framingY = 0.5;  // 0 to 1
  bool horizontalFlip = false;
};

}  // namespace zadaradud::metal
