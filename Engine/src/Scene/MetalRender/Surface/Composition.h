#pragma once

#include <cstdint>

#include "Scene/MetalRender/Surface/SurfaceState.h"
#include "Scene/MetalRender/Targets/TargetSizing.h"
#include "Utils/Linalg.h"

namespace zadaradud {
class Scene;
}

namespace zadaradud::metal {

// How the scene's picture and what surrounds it make up what the surface shows. In pixels of the surface.
struct Composition {
  double x = 0, y = 0, width = 1, height = 1;  // of the picture, which may reach past the surface
  bool flipped = false;                        // left and right change places
  bool linear = false;                         // the picture's colours are linear, not encoded as sRGB

  // Outside of this part the border shows, whatever the picture covers.
  std::uint32_t scissorX = 0, scissorY = 0, scissorWidth = 0, scissorHeight = 0;
  Vector3f border;  // encoded as sRGB

  // Where the blurred backdrop shows in place of the border, and where the whole of it would lie.
  SurroundBands bands;
  PixelRect cover;

  double upscaledFrom = 1;  // below 1: the picture was drawn that much smaller, and goes through the upscaler first
  bool live = true;         // for the screen, not for a poster: what it does not need may be let go

  bool operator==(const Composition&) const = default;
};

Composition PlanComposition(const SurfaceState& surface, const Scene& scene, const render::SceneRasterWindow& window,
                            std::uint32_t targetWidth, std::uint32_t targetHeight);

}  // namespace zadaradud::metal
