#pragma once

#include <algorithm>
#include <cmath>

#include "Utils/Linalg.h"

namespace zadaradud {

// The size in pixels, made smaller in proportion where no texture could be as large: the renderer would refuse the
// whole scene for the sake of one layer.
inline Vector2i FitTexture(const Vector2i& size) {
  constexpr double kLongestSide = 16384, kMostPixels = 8192.0 * 8192.0;
  const double width = size.x(), height = size.y();
  const double shrink = std::min(kLongestSide / std::max(width, height), std::sqrt(kMostPixels / (width * height)));
  if (!(shrink < 1)) return size;
  return {std::max(static_cast<int>(width * shrink), 1), std::max(static_cast<int>(height * shrink), 1)};
}

}  // namespace zadaradud
