#include "Scene/MetalRender/Draws/ClipSpace.h"

#include <cmath>

namespace zadaradud::metal {
namespace {

Vector2d normalized(const Vector4d& clip) {
  const double w = clip.w() == 0 ? 1 : clip.w();
  return {clip.x() / w, clip.y() / w};
}

}  // namespace

const Matrix4d& MetalClipSpaceFold() {
  static const Matrix4d fold = Matrix4d::Identity();
  return fold;
}

Matrix4d MetalViewProjection(const Matrix4d& viewProjection) { return MetalClipSpaceFold() * viewProjection; }

MetalViewportBox ToMetalViewport(const FlippedViewportBox& box) {
  return {box.width < 0 ? box.x + box.width : box.x, box.height < 0 ? box.y + box.height : box.y, std::abs(box.width),
          std::abs(box.height)};
}

Vector2d ClipToWindowMetal(const Vector4d& clip, const MetalViewportBox& box) {
  const Vector2d point = normalized(clip);
  return {box.x + box.width * (point.x() + 1) * 0.5, box.y + box.height * (1 - point.y()) * 0.5};
}

Vector2d ClipToWindowFlipped(const Vector4d& clip, const FlippedViewportBox& box) {
  const Vector2d point = normalized(clip);
  return {std::fma(point.x() * box.width, 0.5, box.x + box.width * 0.5),
          std::fma(point.y() * box.height, 0.5, box.y + box.height * 0.5)};
}

bool MetalDepthInClipRange(double z, double w) {
  if (w == 0) return false;
  const double depth = z / w;
  return 0 <= depth && depth <= 1;
}

}  // namespace zadaradud::metal
