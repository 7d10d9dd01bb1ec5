#include "Scene/Particle/Pictures/SampleLevel.h"

#include <algorithm>
#include <cmath>

#include "Scene/Particle/Pictures/TexelRgba.h"

namespace zadaradud::particle_image_detail {
namespace {

// Two neighbours, texels or levels, and how much of the second is taken.
struct Pair {
  std::int32_t first = 0, second = 0;
  double fraction = 0;
};

std::int32_t Wrapped(double index, std::int32_t size, TextureWrap wrap) {
  if (!std::isfinite(index)) return 0;
  if (wrap == TextureWrap::Repeat) index = std::fmod(std::fmod(index, size) + size, size);
  return static_cast<std::int32_t>(std::clamp<double>(index, 0, size - 1));
}

Pair TexelsAt(const Image& image, double coordinate, std::int32_t size, TextureWrap wrap) {
  const bool point = image.header.sample.magFilter == TextureFilter::Nearest;
  const double x = coordinate * size - 0.5, first = std::floor(point ? x + 0.5 : x);
  return {Wrapped(first, size, wrap), Wrapped(first + 1, size, wrap), point ? 0 : x - first};
}

Pair LevelsAt(const Image& image, double level) {
  const double last = image.slots.empty() ? 0 : static_cast<double>(image.slots[0].levels.size()) - 1;
  level = level > 0 && last > 0 ? std::min(level, last) : 0;
  const bool nearest = image.header.sample.mipFilter == TextureFilter::Nearest;
  const auto first = static_cast<std::int32_t>(nearest ? level + 0.5 : level);
  return {first, first + 1, nearest ? 0 : level - first};
}

const ImageData* ReadableLevel(const Image& image, std::uint64_t level) {
  return image.header.format <= TextureFormat::R8 ? LevelOf(image, level) : nullptr;
}

}  // namespace

const ImageData* LevelOf(const Image& image, std::uint64_t level) {
  if (image.slots.empty() || level >= image.slots[0].levels.size()) return nullptr;
  const ImageData& data = image.slots[0].levels[level];
  return data.pixels && data.width >= 1 && data.height >= 1 ? &data : nullptr;
}

Vector4d SampleLevel(const Image& image, double u, double v, std::uint64_t level) {
  const ImageData* const data = ReadableLevel(image, level);
  if (!data) return {};
  const Pair x = TexelsAt(image, u, data->width, image.header.sample.wrapS);
  const Pair y = TexelsAt(image, v, data->height, image.header.sample.wrapT);
  Vector4d sum;
  const auto add = [&](std::int32_t column, std::int32_t row, double weight) {
    const std::uint32_t texel = TexelRgba(*data, image.header.format, column, row);
    for (int c = 0; c < 4; ++c) sum[c] += weight * (texel >> (8 * c) & 255);
  };
  add(x.first, y.first, (1 - x.fraction) * (1 - y.fraction));
  add(x.second, y.first, x.fraction * (1 - y.fraction));
  add(x.first, y.second, (1 - x.fraction) * y.fraction);
  add(x.second, y.second, x.fraction * y.fraction);
  return sum;
}

Vector4d SampleBetweenLevels(const Image& image, double u, double v, double level) {
  const Pair levels = LevelsAt(image, level);
  const Vector4d first = SampleLevel(image, u, v, levels.first);
  return levels.fraction > 0 ? first + (SampleLevel(image, u, v, levels.second) - first) * levels.fraction : first;
}

RowSampler::RowSampler(const Image& image, std::span<const double> us, double du, double dv, double level)
    : image_(image), dv_(dv), row_(us.size()) {
  const auto add = [&](std::int32_t index, double weight) {
    const ImageData* const data = ReadableLevel(image, index);
    if (!data || weight <= 0) return;
    Level& added = levels_.emplace_back(Level{data, static_cast<float>(weight), {}});
    for (const double u : us) added.columns.push_back(TapsAround(u, du, data->width, image.header.sample.wrapS));
  };
  const Pair levels = LevelsAt(image, level);
  add(levels.first, 1 - levels.fraction);
  add(levels.second, levels.fraction);
}

RowSampler::Taps RowSampler::TapsAround(double centre, double reach, std::int32_t size, TextureWrap wrap) const {
  const Pair before = TexelsAt(image_, centre - reach, size, wrap),
             after = TexelsAt(image_, centre + reach, size, wrap);
  const auto half = [](double weight) { return static_cast<float>(weight / 2); };
  return {{before.first, before.second, after.first, after.second},
          {half(1 - before.fraction), half(before.fraction), half(1 - after.fraction), half(after.fraction)}};
}

const std::uint8_t* RowSampler::Texels(const ImageData& level, std::int32_t y,
                                       std::vector<std::uint32_t>& scratch) const {
  const std::int64_t rowBytes = std::int64_t(level.width) * 4;
  if (image_.header.format == TextureFormat::Rgba8 && y < level.byteSize / rowBytes) return &level.pixels[y * rowBytes];
  scratch.resize(level.width);
  for (std::int32_t x = 0; x < level.width; ++x) scratch[x] = TexelRgba(level, image_.header.format, x, y);
  return reinterpret_cast<const std::uint8_t*>(scratch.data());
}

std::span<const Vector4f> RowSampler::Row(double v) {
  std::ranges::fill(row_, Vector4f{});
  for (const Level& level : levels_) {
    const Taps down = TapsAround(v, dv_, level.data->height, image_.header.sample.wrapT);
    const std::uint8_t* rows[4];
    for (int k = 0; k < 4; ++k) rows[k] = Texels(*level.data, down.texel[k], decoded_[k]);
    const std::size_t channels = std::size_t(level.data->width) * 4;
    blended_.resize(channels);
    float* __restrict const blended = blended_.data();
    const auto [w0, w1, w2, w3] = down.weight;
    for (std::size_t i = 0; i < channels; ++i)
      blended[i] = w0 * rows[0][i] + w1 * rows[1][i] + w2 * rows[2][i] + w3 * rows[3][i];

    for (std::size_t column = 0; column < row_.size(); ++column) {
      const Taps& along = level.columns[column];
      Vector4f sum;
      for (int k = 0; k < 4; ++k)
        for (int c = 0; c < 4; ++c) sum[c] += along.weight[k] * blended[std::size_t(along.texel[k]) * 4 + c];
      row_[column] += sum * level.weight;
    }
  }
  return row_;
}

}  // namespace zadaradud::particle_image_detail
