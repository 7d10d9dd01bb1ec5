#define STB_IMAGE_RESIZE_IMPLEMENTATION
#include <stb_image_resize.h>

#include <vector>

#include "Scene/Particle/Pictures/ParticleLayerImageSource.h"
#include "SideBySide/SideBySide.h"

namespace zadaradud {
namespace {

// Without mip levels and opaque all over: the most work that a picture can be.
SIDE_BY_SIDE("particle-picture") {
  constexpr int kWidth = 3840, kHeight = 2160, kBytes = kWidth * kHeight * 4;
  const auto image = std::make_shared<Image>();
  image->header.imageWidth = kWidth;
  image->header.imageHeight = kHeight;
  image->header.sample.magFilter = TextureFilter::Linear;
  ImageData& level = image->slots.emplace_back().levels.emplace_back(ImageData{kWidth, kHeight, 1, kBytes});
  level.pixels.reset(new std::uint8_t[kBytes]);
  for (int i = 0; i < kBytes; ++i) level.pixels[i] = static_cast<std::uint8_t>(i % 4 == 3 ? 255 : i / 7);

  ParticleLayerImageSource source;
  source.surfaces = {{image}};
  std::vector<std::uint8_t> quarter(kBytes / 16);
  side_by_side::compare([&] { source.Rebuild(); },
                        [&] {
                          stbir_resize_uint8(level.pixels.get(), kWidth, kHeight, 0, quarter.data(), kWidth / 4,
                                             kHeight / 4, 0, 4);
                          side_by_side::keep(quarter);
                        });
}

}  // namespace
}  // namespace zadaradud
