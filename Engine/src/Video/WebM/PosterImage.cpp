#include "Video/WebM/PosterImage.h"

#include <algorithm>
#include <cmath>

#include "Video/YuvColor.h"

namespace zadaradud::video {
namespace {

// The two texels around a place of the unit interval, and the second one's share.
struct Between {
  Between(double place, std::uint32_t texels) {
    const double at = std::clamp(place * texels - 0.5, 0.0, texels - 1.0);
    first = static_cast<std::size_t>(at);
    second = std::min<std::size_t>(first + 1, texels - 1);
    share = at - first;
  }

  std::size_t first, second;
  double share;
};

}  // namespace

PosterImage MakePosterImage(const VideoTextureFrame& frame) {
  YuvColorDescription colour = VideoFrameColorDescription(frame);
  const std::size_t sampleBytes = colour.bitDepth > 8 ? 2 : 1;
  colour.bitDepth = 8;
  const YuvColorParams params = MakeYuvColorParams(colour);
  const auto code = [&](int index, std::size_t sample, std::size_t row) {
    const ::media::PixelPlane& plane = frame.pixelBuffer->planes[index];
    return static_cast<std::uint8_t>(plane.bytes[row * plane.rowBytes + (sample + 1) * sampleBytes - 1]);
  };

  PosterImage image{{frame.width, frame.height}};
  image.rgb.reserve(std::size_t{3} * frame.width * frame.height);
  for (std::size_t y = 0; y < frame.height; ++y) {
    for (std::size_t x = 0; x < frame.width; ++x) {
      const std::uint32_t rgb =
          ConvertYuvCodeToRgb8(params, code(0, x, y), code(1, x & ~1, y / 2), code(1, x | 1, y / 2));
      for (const int shift : {0, 8, 16}) image.rgb.push_back(static_cast<std::uint8_t>(rgb >> shift));
    }
  }
  return image;
}

PosterImage DrawUpright(const PosterImage& image, media::Orientation orientation, PictureSize size) {
  const auto [a, b, c, d] = media::LinearPartOf(orientation);
  PosterImage drawn{size};
  drawn.rgb.reserve(std::size_t{3} * size.width * size.height);
  for (std::uint32_t row = 0; row < size.height; ++row) {
    for (std::uint32_t column = 0; column < size.width; ++column) {
      // About the middle, where the inverse of a turn is its transpose.
      const double x = (column + 0.5) / size.width - 0.5, y = (row + 0.5) / size.height - 0.5;
      const Between across(a * x + b * y + 0.5, image.size.width), down(c * x + d * y + 0.5, image.size.height);
      for (int channel = 0; channel < 3; ++channel) {
        const auto inRow = [&](std::size_t line) {
          const std::uint8_t* const texels = &image.rgb[3 * line * image.size.width + channel];
          return std::lerp(texels[3 * across.first], texels[3 * across.second], across.share);
        };
        drawn.rgb.push_back(std::lround(std::lerp(inRow(down.first), inRow(down.second), down.share)));
      }
    }
  }
  return drawn;
}

}  // namespace zadaradud::video
