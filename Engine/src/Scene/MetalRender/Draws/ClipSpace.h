#pragma once

#include "Utils/Linalg.h"

// Where points of clip space land in a window, whose origin is the top left corner. The GPU does
// this by itself; nothing is drawn with what stands here.
namespace zadaradud::metal {

// From the scene's clip space to the GPU's. They are the same: translated shaders need nothing put right.
const Matrix4d& MetalClipSpaceFold();
Matrix4d MetalViewProjection(const Matrix4d& viewProjection);

struct MetalViewportBox {
  double x = 0, y = 0, width = 0, height = 0;
  bool operator==(const MetalViewportBox&) const = default;
};

// One corner with signed extents. A negative height turns the y axis around.
struct FlippedViewportBox {
  double x = 0, y = 0, width = 0, height = 0;
};

// The same place, told by its top left corner.
MetalViewportBox ToMetalViewport(const FlippedViewportBox& box);

Vector2d ClipToWindowMetal(const Vector4d& clip, const MetalViewportBox& box);
Vector2d ClipToWindowFlipped(const Vector4d& clip, const FlippedViewportBox& box);

// Whether a point with these clip coordinates is neither too near nor too far to be drawn.
bool MetalDepthInClipRange(double z, double w);

}  // namespace zadaradud::metal
