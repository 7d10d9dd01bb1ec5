// Where the shadow maps lie in the one depth texture that holds them all.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace zadaradud {

// In texels, from the top left.
struct ShadowTile {
  std::uint32_t x = 0, y = 0, size = 0;

  friend bool operator==(const ShadowTile&, const ShadowTile&) = default;
};

struct ShadowAtlasLayout {
  std::vector<ShadowTile> tiles;  // in the order asked for
  std::uint32_t width = 2, height = 2;
};

// Column and row of each face of a point light in its tile, which has two columns and three rows.
inline constexpr std::array<std::array<std::uint32_t, 2>, 6> kPointFaceCells{
    {{0, 0}, {1, 0}, {0, 1}, {1, 1}, {0, 2}, {1, 2}}};

// The edge of a tile; 0 with shadows off. Assets/shaders/util/shadows.h knows these numbers too.
std::uint32_t ShadowTileSize(int quality);

// Row by row, in an atlas at most 8192 wide.
ShadowAtlasLayout PackShadowAtlas(std::span<const std::uint32_t> sizes);

}  // namespace zadaradud
