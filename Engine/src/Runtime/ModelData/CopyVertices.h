#pragma once

#include <cstddef>
#include <limits>
#include <span>

#include "Utils/Linalg.h"

namespace zadaradud {

// The smallest box around some points.
struct PointBox {
  static constexpr float kFar = std::numeric_limits<float>::infinity();

  Vector3f low{kFar, kFar, kFar}, high{-kFar, -kFar, -kFar};

  bool Empty() const { return low.x() > high.x(); }
  void Widen(const PointBox& other);
};

// Fills `to` with vertices of `stride` floats each, and measures their first three floats while they are in the cache
// anyway. Vertices in which those aren't finite don't count; nor do any of fewer floats.
PointBox CopyVertices(const std::byte* from, std::size_t stride, std::span<float> to);

}  // namespace zadaradud
