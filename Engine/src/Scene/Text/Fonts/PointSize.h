// Texts are set at 300 dots per inch, and a dot is one unit of the scene: 12 points have 50 units to the em.
#pragma once

#include <algorithm>
#include <cmath>

namespace zadaradud {

inline constexpr int kDotsPerInch = 300;

inline float UsablePointSize(float points) { return std::isfinite(points) ? std::clamp(points, 1.0f, 256.0f) : 12; }

inline float PixelsPerEm(float points) { return points * kDotsPerInch / 72; }

// In 64ths of a point and of a pixel, as FreeType counts.
inline long FixedPointSize(float points) { return static_cast<long>(UsablePointSize(points) * 64); }
inline long FixedPixelsPerEm(float points) { return (FixedPointSize(points) * kDotsPerInch + 36) / 72; }

}  // namespace zadaradud
