// A decoded picture on its way to a texture. Copies share the pixels, which nobody changes.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "Media/VideoStreamInfo.h"
#include "Platform/Gpu/PixelBuffer.h"

namespace zadaradud::video {

// Where to sample for the place (x, y) of the display, both in the unit square:
// u = A x + B y + E, v = C x + D y + F.
struct DisplayTransform {
  std::array<float, 4> matrix{1, 0, 0, 1};  // A, B, C, D
  std::array<float, 2> offset{0, 0};        // E, F
  std::uint32_t width = 0, height = 0;      // of the display; 0: as the picture
};

struct VideoTextureFrame {
  std::uint32_t width = 0, height = 0;
  std::shared_ptr<const ::media::PixelBuffer> pixelBuffer;
  std::uint32_t pixelFormat = 0;
  double presentationSeconds = 0;  // runs on past the clip's end
  std::uint64_t serial = 0;        // within its source, from 1
  DisplayTransform display;

  bool hasPicture() const { return pixelBuffer && width > 0 && height > 0; }
  std::uint32_t displayWidth() const { return display.width ? display.width : width; }
  std::uint32_t displayHeight() const { return display.height ? display.height : height; }
  bool needsDisplayTransform() const;
};

// Fills in the picture, its size and its format.
bool AdoptPixelBufferAsVideoFrame(std::shared_ptr<const ::media::PixelBuffer> buffer, VideoTextureFrame& frame,
                                  std::string* error);

// The inverse of a container's display matrix. Nothing for one that projects or has no inverse, or an empty picture.
std::optional<DisplayTransform> ResolveVideoDisplayTransform(const media::DisplayMatrix& matrix, std::uint32_t width,
                                                             std::uint32_t height);
inline constexpr const char* kInvalidDisplayTransform = "video display transform is not a valid affine transform";

// One line for somebody who wonders why a picture is black: its format, and the values in its planes.
std::string DescribeVideoFrame(const VideoTextureFrame& frame);

}  // namespace zadaradud::video
