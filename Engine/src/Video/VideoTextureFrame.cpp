#include "Video/VideoTextureFrame.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Media/Error.h"
#include "Platform/Media/PixelBufferPool.h"

namespace zadaradud::video {
namespace {

// Of one byte of each texel, on a grid of up to 16 by 16.
std::string DescribeSamples(const ::media::PixelPlane& plane, std::size_t texelBytes, std::size_t byte) {
  const std::size_t rows = std::min(plane.height, 16u), columns = std::min(plane.width, 16u);
  unsigned least = 255, most = 0, sum = 0;
  for (std::size_t row = 0; row < rows; ++row) {
    for (std::size_t column = 0; column < columns; ++column) {
      const std::size_t at = row * plane.height / rows * plane.rowBytes + column * plane.width / columns * texelBytes;
      const auto value = static_cast<unsigned>(plane.bytes[at + byte]);
      least = std::min(least, value);
      most = std::max(most, value);
      sum += value;
    }
  }
  return "min " + std::to_string(least) + " max " + std::to_string(most) + " avg " +
         std::to_string(sum / (rows * columns));
}

std::string DescribePlane(const ::media::PixelPlane& plane, bool bgra) {
  if (plane.bytes.empty() || plane.width == 0 || plane.height == 0) return " empty";
  const std::size_t texelBytes = std::clamp<std::size_t>(plane.rowBytes / plane.width, 1, 4);
  if (!bgra || texelBytes < 4) return " " + DescribeSamples(plane, texelBytes, 0);
  return " B " + DescribeSamples(plane, 4, 0) + " G " + DescribeSamples(plane, 4, 1) + " R " +
         DescribeSamples(plane, 4, 2);
}

}  // namespace

bool VideoTextureFrame::needsDisplayTransform() const {
  const DisplayTransform none;
  return display.matrix != none.matrix || display.offset != none.offset || displayWidth() != width ||
         displayHeight() != height;
}

bool AdoptPixelBufferAsVideoFrame(std::shared_ptr<const ::media::PixelBuffer> buffer, VideoTextureFrame& frame,
                                  std::string* error) {
  if (!buffer) return media::Fail(error, "the decoder returned a frame without a pixel buffer");
  frame.width = buffer->width;
  frame.height = buffer->height;
  frame.pixelFormat = buffer->format;
  frame.pixelBuffer = std::move(buffer);
  return true;
}

std::optional<DisplayTransform> ResolveVideoDisplayTransform(const media::DisplayMatrix& matrix, std::uint32_t width,
                                                             std::uint32_t height) {
  if (width == 0 || height == 0 || matrix[2] != 0 || matrix[5] != 0 || matrix[8] == 0) return std::nullopt;
  const double one = matrix[8] / 16384.0;
  const double a = matrix[0] / one, b = matrix[1] / one, c = matrix[3] / one, d = matrix[4] / one;
  const double determinant = a * d - b * c;
  const double across = std::abs(a) * width + std::abs(c) * height, down = std::abs(b) * width + std::abs(d) * height;
  if (std::abs(determinant) < 1e-12 || std::min(across, down) < 1 || std::max(across, down) > INT32_MAX) {
    return std::nullopt;
  }
  const double left = std::min(a * width, 0.0) + std::min(c * height, 0.0);
  const double top = std::min(b * width, 0.0) + std::min(d * height, 0.0);
  const auto u = [&](double value) { return static_cast<float>(value / (width * determinant)); };
  const auto v = [&](double value) { return static_cast<float>(value / (height * determinant)); };
  return DisplayTransform{{u(across * d), u(-down * c), v(-across * b), v(down * a)},
                          {u(d * left - c * top), v(a * top - b * left)},
                          static_cast<std::uint32_t>(std::ceil(across)),
                          static_cast<std::uint32_t>(std::ceil(down))};
}

std::string DescribeVideoFrame(const VideoTextureFrame& frame) {
  std::string text = "format " + std::to_string(frame.pixelFormat);
  if (const std::string code = media::FourCCString(frame.pixelFormat); code.find('?') == std::string::npos) {
    text += " '" + code + "'";
  }
  const std::size_t planes = frame.pixelBuffer ? frame.pixelBuffer->planes.size() : 0;
  text += " " + std::to_string(frame.width) + "x" + std::to_string(frame.height) + " planes " + std::to_string(planes);
  if (!frame.pixelBuffer) return text + ": no pixel buffer";
  for (std::size_t index = 0; index < std::min<std::size_t>(planes, 3); ++index) {
    text += " | plane " + std::to_string(index) +
            DescribePlane(frame.pixelBuffer->planes[index], frame.pixelFormat == ::media::kBgra);
  }
  return text;
}

}  // namespace zadaradud::video
