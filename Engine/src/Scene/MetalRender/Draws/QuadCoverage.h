#pragma once

#include <array>
#include <cstdint>

#include "Utils/Linalg.h"

namespace zadaradud::metal {

// Two triangles over four vertices.
struct MetalQuad {
  std::array<Vector3f, 4> positions;
  std::array<std::uint8_t, 6> indices{};
};

// Whether the quad, taken to clip space by the matrix, surely covers every pixel of a viewport of that size, so that
// nothing of the old picture can show. False when in doubt.
bool QuadCoversViewport(const MetalQuad& quad, const Matrix4f& transform, std::uint32_t width, std::uint32_t height);

// Whether the quad surely lies beyond one edge of the viewport, so that nothing of it can show.
bool QuadMissesViewport(const MetalQuad& quad, const Matrix4f& transform);

}  // namespace zadaradud::metal
