#include "Scene/Host/StillPreview.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <fstream>
#include <iterator>
#include <vector>

#include "Scene/MetalRender/Surface/Presentation.h"
#include "Scene/Parse/Textures/DecodePicture.h"

namespace zadaradud::surface {
namespace {

constexpr std::uint32_t kLongestSide = 4096;

struct Pixels {
  std::uint32_t width = 0, height = 0;
  std::vector<std::uint8_t> rgba;
};

std::vector<std::uint8_t> ReadWhole(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// The part of the picture from (x, y) on, of that size, averaged down or drawn out to width x height.
Pixels Resampled(const Pixels& source, double x, double y, double partWidth, double partHeight, std::uint32_t width,
                 std::uint32_t height) {
  Pixels result{width, height, std::vector<std::uint8_t>(std::size_t(width) * height * 4)};
  const auto span = [](double start, double length, std::uint32_t limit) {
    const auto first = std::min(static_cast<std::uint32_t>(std::max(start, 0.0)), limit - 1);
    const auto end = static_cast<std::uint32_t>(std::ceil(start + length - 1e-6));
    return std::pair(first, std::clamp(end, first + 1, limit));
  };
  for (std::uint32_t row = 0; row < height; ++row) {
    const auto [top, bottom] = span(y + partHeight * row / height, partHeight / height, source.height);
    for (std::uint32_t column = 0; column < width; ++column) {
      const auto [left, right] = span(x + partWidth * column / width, partWidth / width, source.width);
      std::array<std::uint32_t, 4> sum{};
      for (std::uint32_t v = top; v < bottom; ++v)
        for (std::uint32_t u = left; u < right; ++u)
          for (std::size_t c = 0; c < 4; ++c) sum[c] += source.rgba[(std::size_t(v) * source.width + u) * 4 + c];
      const std::uint32_t count = (bottom - top) * (right - left);
      for (std::size_t c = 0; c < 4; ++c)
        result.rgba[(std::size_t(row) * width + column) * 4 + c] = static_cast<std::uint8_t>(sum[c] / count);
    }
  }
  return result;
}

Pixels Whole(const Pixels& source, std::uint32_t width, std::uint32_t height) {
  return Resampled(source, 0, 0, source.width, source.height, width, height);
}

bool ReadPicture(const std::string& path, Pixels& pixels, std::string& error) {
  const std::vector<std::uint8_t> file = ReadWhole(path);
  if (file.empty()) {
    error = "the preview picture cannot be read: " + path;
    return false;
  }
  ImageData picture;
  picture.byteSize = static_cast<std::int64_t>(file.size());
  picture.pixels.reset(new std::uint8_t[file.size()]);
  std::memcpy(picture.pixels.get(), file.data(), file.size());
  if (!DecodePicture(picture)) {
    error = "the preview picture cannot be decoded: " + path;
    return false;
  }
  pixels.width = static_cast<std::uint32_t>(picture.width);
  pixels.height = static_cast<std::uint32_t>(picture.height);
  pixels.rgba.assign(picture.pixels.get(), picture.pixels.get() + std::size_t(pixels.width) * pixels.height * 4);
  const std::uint32_t longest = std::max(pixels.width, pixels.height);
  if (longest > kLongestSide) {
    const auto side = [longest](std::uint32_t length) {
      return std::max(1u, static_cast<std::uint32_t>(std::lround(double(length) * kLongestSide / longest)));
    };
    pixels = Whole(pixels, side(pixels.width), side(pixels.height));
  }
  return true;
}

// Cut so that it covers the surface.
Pixels FillSurface(const Pixels& picture, std::uint32_t width, std::uint32_t height) {
  const double zoom = std::max(double(width) / picture.width, double(height) / picture.height);
  const double partWidth = width / zoom, partHeight = height / zoom;
  return Resampled(picture, (picture.width - partWidth) / 2, (picture.height - partHeight) / 2, partWidth, partHeight,
                   width, height);
}

bool Present(gpu::Layer& layer, const Pixels& picture) {
  if (!layer.device()) layer.setDevice(gpu::systemDevice());
  const auto device = layer.device();
  const auto drawable = layer.nextDrawable();
  if (!device || !drawable) return false;
  const gpu::TextureDesc& shown = drawable->texture()->desc();
  const metal::GpuContext gpu{device, device->makeQueue()};
  const auto texture =
      device->makeTexture({.format = gpu::Format::RGBA8, .width = shown.width, .height = shown.height});
  const auto commands = gpu.queue ? gpu.queue->commandBuffer() : nullptr;
  if (!texture || !commands) return false;
  const Pixels filled = FillSurface(picture, shown.width, shown.height);
  texture->write({0, 0, 0, shown.width, shown.height, 1}, 0, filled.rgba.data(), std::size_t(shown.width) * 4,
                 filled.rgba.size());

  // Drawn, not copied: the scene before may have left the layer with floats and linear colours.
  metal::Presentation presentation(gpu);
  const metal::Composition whole{.width = double(shown.width),
                                 .height = double(shown.height),
                                 .scissorWidth = shown.width,
                                 .scissorHeight = shown.height};
  std::string error;
  if (!presentation.build(shown.format, error) ||
      !presentation.encodeComposition(*commands, drawable->texture(), texture, whole, error))
    return false;
  commands->present(drawable);
  commands->commit();
  return true;
}

}  // namespace

bool StillPreview::Show(const gpu::Ref<gpu::Layer>& layer, const std::string& path, std::string& error) {
  if (!layer) {
    error = "there is no surface to show the preview on";
    return false;
  }
  Pixels picture;
  if (!ReadPicture(path, picture, error)) return false;
  if (!Present(*layer, picture)) {
    error = "the surface takes no picture";
    return false;
  }
  size_ = {picture.width, picture.height};
  return true;
}

}  // namespace zadaradud::surface
