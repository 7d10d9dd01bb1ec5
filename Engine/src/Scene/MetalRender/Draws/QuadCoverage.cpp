#include "Scene/MetalRender/Draws/QuadCoverage.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace zadaradud::metal {
namespace {

double cross(const Vector2d& a, const Vector2d& b) { return a.x() * b.y() - a.y() * b.x(); }

// Where the vertex lands on the screen; nothing when it may be clipped away.
std::optional<Vector2d> project(const Matrix4d& transform, const Vector3f& vertex) {
  const Vector4d point{vertex.x(), vertex.y(), vertex.z(), 1};
  const Vector4d clip = transform * point;
  if (!linalg::AllFinite(clip) || !(clip.w() > 0)) return std::nullopt;

  bool hasDepth = false;
  for (int axis = 0; axis < 4; ++axis) hasDepth |= transform(2, axis) != 0 && point[axis] != 0;
  const bool inDepthRange = 1e-5 * clip.w() <= clip.z() && clip.z() <= 0.99999 * clip.w();
  if (hasDepth && !inDepthRange) return std::nullopt;
  return Vector2d{clip.x() / clip.w(), clip.y() / clip.w()};
}

// The quad's corners around its edge, when the triangles share exactly one side.
std::optional<std::array<std::uint8_t, 4>> outline(const std::array<std::uint8_t, 6>& indices) {
  const auto first = indices.begin(), second = first + 3, end = indices.end();
  for (const auto triangle : {first, second}) {
    if (std::any_of(triangle, triangle + 3, [](std::uint8_t index) { return index > 3; })) return std::nullopt;
    if (triangle[0] == triangle[1] || triangle[1] == triangle[2] || triangle[0] == triangle[2]) return std::nullopt;
  }
  std::array<std::uint8_t, 3> shared{};
  const auto sharedEnd = std::copy_if(first, second, shared.begin(),
                                      [&](std::uint8_t index) { return std::find(second, end, index) != end; });
  if (sharedEnd - shared.begin() != 2) return std::nullopt;
  const auto own = [&](auto begin) {
    return *std::find_if(begin, begin + 3,
                         [&](std::uint8_t index) { return index != shared[0] && index != shared[1]; });
  };
  return std::array<std::uint8_t, 4>{own(first), shared[0], own(second), shared[1]};
}

}  // namespace

bool QuadCoversViewport(const MetalQuad& quad, const Matrix4f& transform, std::uint32_t width, std::uint32_t height) {
  if (width == 0 || height == 0) return false;
  const auto corners = outline(quad.indices);
  if (!corners) return false;

  const Matrix4d matrix = transform.Cast<double>();
  std::array<Vector2d, 4> points;
  for (std::size_t i = 0; i < 4; ++i) {
    const auto point = project(matrix, quad.positions[(*corners)[i]]);
    if (!point) return false;
    points[i] = *point;
  }

  const double sign = cross(points[1] - points[0], points[2] - points[0]) > 0 ? 1 : -1;
  const auto isInside = [&](std::size_t edge, const Vector2d& point) {
    const Vector2d& from = points[edge];
    return sign * cross(points[(edge + 1) % 4] - from, point - from) > 0;
  };
  // The outline turns the same way at each corner, or it crosses itself.
  for (std::size_t edge = 0; edge < 4; ++edge) {
    if (!isInside(edge, points[(edge + 2) % 4])) return false;
  }
  // A quarter pixel within the viewport's corners: closer than the centre of any pixel.
  const double x = 1 - 0.5 / width, y = 1 - 0.5 / height;
  for (const Vector2d& corner : {Vector2d{-x, -y}, Vector2d{x, -y}, Vector2d{x, y}, Vector2d{-x, y}}) {
    for (std::size_t edge = 0; edge < 4; ++edge) {
      if (!isInside(edge, corner)) return false;
    }
  }
  return true;
}

// Clip space has an edge where a coordinate equals w, or its negative; what lies wholly behind one is clipped away.
bool QuadMissesViewport(const MetalQuad& quad, const Matrix4f& transform) {
  const Matrix4d matrix = transform.Cast<double>();
  std::array<int, 4> beyond{};
  for (const Vector3f& vertex : quad.positions) {
    const Vector4d clip = matrix * Vector4d{vertex.x(), vertex.y(), vertex.z(), 1};
    if (!linalg::AllFinite(clip)) return false;
    const double edge = clip.w() + 1e-5 * std::abs(clip.w());
    const bool outside[] = {clip.x() > edge, -clip.x() > edge, clip.y() > edge, -clip.y() > edge};
    for (std::size_t i = 0; i < beyond.size(); ++i) beyond[i] += outside[i];
  }
  return std::ranges::find(beyond, 4) != beyond.end();
}

}  // namespace zadaradud::metal
