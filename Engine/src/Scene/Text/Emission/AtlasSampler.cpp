#include "Scene/Text/Emission/AtlasSampler.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Scene/Image.h"

namespace zadaradud {

AtlasSampler::AtlasSampler(std::shared_ptr<const Image> image) : image_(std::move(image)) {
  if (!image_ || image_->slots.empty() || image_->slots[0].levels.empty()) return;
  const ImageData& level = image_->slots[0].levels[0];
  channels_ = image_->header.format == TextureFormat::R8 ? 1 : image_->header.format == TextureFormat::Rgba8 ? 4 : 0;
  width_ = level.width;
  height_ = level.height;
  if (channels_ > 0 && width_ > 0 && height_ > 0 && level.byteSize >= std::int64_t{channels_} * width_ * height_)
    pixels_ = level.pixels.get();
}

Vector4f AtlasSampler::texel(int x, int y) const {
  const std::uint8_t* const p =
      pixels_ + (std::ptrdiff_t{std::clamp(y, 0, height_ - 1)} * width_ + std::clamp(x, 0, width_ - 1)) * channels_;
  return (channels_ == 1 ? Vector4i{p[0], 0, 0, 255} : Vector4i{p[0], p[1], p[2], p[3]}).Cast<float>();
}

Vector4f AtlasSampler::sample(float u, float v) const {
  if (!pixels_ || !std::isfinite(u) || !std::isfinite(v)) return {};
  const float x = std::clamp(u, 0.0f, 1.0f) * width() - 0.5f, y = std::clamp(v, 0.0f, 1.0f) * height() - 0.5f;
  const float right = x - std::floor(x), down = y - std::floor(y);
  const int column = static_cast<int>(std::floor(x)), row = static_cast<int>(std::floor(y));
  const auto along = [&](int at) { return texel(column, at) * (1 - right) + texel(column + 1, at) * right; };
  return (along(row) * (1 - down) + along(row + 1) * down) * (1.0f / 255);
}

}  // namespace zadaradud
