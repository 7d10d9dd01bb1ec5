// A transform that turns about the Z axis at most. Nearly every layer is placed by one, and so is the picture of an
// orthographic camera; products and inverses of them take a fraction of the work of whole matrices.
#pragma once

#include <cstring>
#include <optional>

#include "Utils/Linalg.h"

namespace zadaradud {

struct FlatTransform {
  // What the processor takes at a time. A matrix that was written number by number holds up whoever copies it next.
  using Pair = double __attribute__((vector_size(16)));

  Pair x, y;          // where the two axes go
  Pair origin;        // and the point they start at
  double depthScale;  // Z keeps to itself
  double depthOrigin;

  // Nothing for a matrix that tilts or has perspective.
  static std::optional<FlatTransform> Of(const Matrix4d& m) {
    const auto pair = [&m](int row, int column) { return Pair{m(row, column), m(row + 1, column)}; };
    const auto tilt =
        (pair(2, 0) != 0) | (pair(2, 1) != 0) | (pair(0, 2) != 0) | (Pair{m(3, 2), m(3, 3)} != Pair{0, 1});
    if (tilt[0] | tilt[1]) return std::nullopt;
    return FlatTransform{pair(0, 0), pair(0, 1), pair(0, 3), m(2, 2), m(2, 3)};
  }

  Matrix4f AsMatrix() const {
    using Narrow = float __attribute__((vector_size(8)));
    Matrix4f m;
    const auto setColumn = [&m](int column, Pair xy, Pair zw) {
      const Narrow upper = __builtin_convertvector(xy, Narrow), lower = __builtin_convertvector(zw, Narrow);
      const auto floats = __builtin_shufflevector(upper, lower, 0, 1, 2, 3);
      std::memcpy(m.data + 4 * column, &floats, sizeof floats);
    };
    setColumn(0, x, Pair{});
    setColumn(1, y, Pair{});
    setColumn(2, Pair{}, Pair{depthScale, 0});
    setColumn(3, origin, Pair{depthOrigin, 1});
    return m;
  }

  Pair Direction(Pair v) const { return x * v[0] + y * v[1]; }
};

inline FlatTransform operator*(const FlatTransform& a, const FlatTransform& b) {
  return {a.Direction(b.x), a.Direction(b.y), a.Direction(b.origin) + a.origin, a.depthScale * b.depthScale,
          a.depthScale * b.depthOrigin + a.depthOrigin};
}

// Without a test: what has no extent yields values that are not finite.
inline FlatTransform Inverse(const FlatTransform& t) {
  using Pair = FlatTransform::Pair;
  const Pair scales = 1 / Pair{t.x[0] * t.y[1] - t.y[0] * t.x[1], t.depthScale};
  const Pair x = Pair{t.y[1], -t.x[1]} * scales[0], y = Pair{-t.y[0], t.x[0]} * scales[0];
  return {x, y, -(x * t.origin[0] + y * t.origin[1]), scales[1], -t.depthOrigin * scales[1]};
}

}  // namespace zadaradud
