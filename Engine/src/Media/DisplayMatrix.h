// How a stored picture is turned for display, as containers state it.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

namespace zadaradud::media {

// {a, b, u, c, d, v, x, y, w}: the point (p, q) goes to (a p + c q + x, b p + d q + y). u, v and w are 2.30 fixed
// point, the others 16.16.
using DisplayMatrix = std::array<std::int32_t, 9>;

inline constexpr DisplayMatrix kIdentityDisplayMatrix{0x10000, 0, 0, 0, 0x10000, 0, 0, 0, 0x40000000};

enum class Orientation : std::uint8_t {
  kUpright,
  kRotate90,
  kRotate180,
  kRotate270,
  kMirrorHorizontal,
  kMirrorVertical,
  kTranspose,
  kTransverse,
};

// a, b, c and d of an orientation: each -1, 0 or 1.
std::array<int, 4> LinearPartOf(Orientation orientation);
DisplayMatrix DisplayMatrixOf(Orientation orientation);

// Nothing for a matrix that scales, shears or projects. The translation does not count.
std::optional<Orientation> ClassifyDisplayMatrix(const DisplayMatrix& matrix);

bool SwapsAxes(Orientation orientation);

}  // namespace zadaradud::media
