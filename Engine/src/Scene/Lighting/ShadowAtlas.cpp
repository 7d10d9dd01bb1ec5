#include "Scene/Lighting/ShadowAtlas.h"

#include <algorithm>

namespace zadaradud {

std::uint32_t ShadowTileSize(int quality) {
  switch (quality) {
    case 0:
      return 0;
    case 1:
    case 2:
      return 256;
    case 3:
      return 512;
    default:
      return 1024;
  }
}

ShadowAtlasLayout PackShadowAtlas(std::span<const std::uint32_t> sizes) {
  constexpr std::uint32_t kWidest = 8192;
  ShadowAtlasLayout layout;
  std::uint32_t x = 0, top = 0, bottom = 0;
  for (const std::uint32_t size : sizes) {
    if (x + size > kWidest) {
      x = 0;
      top = bottom;
    }
    layout.tiles.push_back({x, top, size});
    x += size;
    bottom = std::max(bottom, top + size);
    layout.width = std::max(layout.width, x);
    layout.height = std::max(layout.height, bottom);
  }
  return layout;
}

}  // namespace zadaradud
