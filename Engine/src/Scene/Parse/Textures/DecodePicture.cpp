#include "Scene/Parse/Textures/DecodePicture.h"

#include <stb_image.h>

#include <climits>
#include <cstddef>
#include <span>

#include "Scene/Parse/Textures/JpegOrientation.h"

namespace zadaradud {

bool DecodePicture(ImageData& picture) {
  if (!picture.pixels || picture.byteSize < 1 || picture.byteSize > INT_MAX) return false;
  const std::span encoded(picture.pixels.get(), static_cast<std::size_t>(picture.byteSize));
  int width = 0, height = 0, channels = 0;
  ImageData::Pixels pixels(stbi_load_from_memory(encoded.data(), static_cast<int>(encoded.size()), &width, &height,
                                                 &channels, STBI_rgb_alpha),
                           [](std::uint8_t* bytes) { stbi_image_free(bytes); });
  if (!pixels) return false;
  const int orientation = JpegOrientation(encoded);
  picture.pixels = std::move(pixels);
  picture.width = width;
  picture.height = height;
  picture.byteSize = std::int64_t{width} * height * 4;
  return OrientRGBA(picture, orientation);
}

}  // namespace zadaradud
