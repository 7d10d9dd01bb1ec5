#include "Scene/Parse/Textures/DecodePicture.h"

#include <stb_image.h>

#include <climits>
#include <cstddef>
#include <cstdint>
#include <span>

#include "Scene/ColourUnseenEdges.h"
#include "Scene/Parse/Textures/JpegOrientation.h"
#include "Scene/Parse/Textures/MeasurePicture.h"

namespace zadaradud {
namespace {

// Whether a picture has a size, and no more pixels than so few bytes, or a texture, can hold. The decoder takes the
// size on trust: a damaged file of a few bytes costs gigabytes.
bool HasSoundSize(std::span<const std::uint8_t> encoded) {
  constexpr std::uint64_t mostPerByte = 1032 * 8;  // of the tightest, a PNG: its compression, with a bit per pixel
  const auto [width, height] = MeasurePicture(encoded);
  // By area: the slices of a volume stand one below the other.
  const std::uint64_t pixels = static_cast<std::uint64_t>(width) * static_cast<std::uint64_t>(height);
  return pixels != 0 && pixels <= encoded.size() * mostPerByte &&
         pixels <= std::uint64_t{kLargestPictureSide} * kLargestPictureSide;
}

}  // namespace

bool DecodePicture(ImageData& picture) {
  if (!picture.pixels || picture.byteSize < 1 || picture.byteSize > INT_MAX) return false;
  const std::span encoded(picture.pixels.get(), static_cast<std::size_t>(picture.byteSize));
  if (!HasSoundSize(encoded)) return false;
  int width = 0, height = 0, channels = 0;
  ImageData::Pixels pixels(stbi_load_from_memory(encoded.data(), static_cast<int>(encoded.size()), &width, &height,
                                                 &channels, STBI_rgb_alpha),
                           [](std::uint8_t* bytes) { stbi_image_free(bytes); });
  if (!pixels || width < 1 || height < 1) return false;
  const bool hasOpacity = channels == 2 || channels == 4;
  if (hasOpacity) ColourUnseenEdges(pixels.get(), width, height);
  const int orientation = JpegOrientation(encoded);
  picture.pixels = std::move(pixels);
  picture.width = width;
  picture.height = height;
  picture.byteSize = std::int64_t{width} * height * 4;
  return OrientRGBA(picture, orientation);
}

}  // namespace zadaradud
