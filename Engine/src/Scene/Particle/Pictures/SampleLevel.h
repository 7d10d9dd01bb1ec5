// Filtered reads of a decoded picture on the processor, with the filters and the wrapping that its header asks for.
// Channels are r, g, b, a from 0 to 255; what cannot be read is 0.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "Scene/Image.h"
#include "Utils/Linalg.h"

namespace zadaradud::particle_image_detail {

// A level of the first picture, when it has texels.
const ImageData* LevelOf(const Image& image, std::uint64_t level);

Vector4d SampleLevel(const Image& image, double u, double v, std::uint64_t level);
// Between two levels, or at the nearer one.
Vector4d SampleBetweenLevels(const Image& image, double u, double v, double level);

// The mean of four SampleBetweenLevels at (u ± du, v ± dv), for whole rows of a grid. The filter is taken apart into
// one down the columns and one along the row, so each texel is fetched once for a row instead of once for every tap.
class RowSampler {
 public:
  RowSampler(const Image& image, std::span<const double> us, double du, double dv, double level);

  // One colour for each of the `us`; valid until the next call.
  std::span<const Vector4f> Row(double v);

 private:
  struct Taps {
    std::array<std::int32_t, 4> texel;
    std::array<float, 4> weight;
  };
  struct Level {
    const ImageData* data;
    float weight;
    std::vector<Taps> columns;
  };

  Taps TapsAround(double centre, double reach, std::int32_t size, TextureWrap wrap) const;
  const std::uint8_t* Texels(const ImageData& level, std::int32_t y, std::vector<std::uint32_t>& scratch) const;

  const Image& image_;
  double dv_;
  std::vector<Level> levels_;
  std::array<std::vector<std::uint32_t>, 4> decoded_;
  std::vector<float> blended_;
  std::vector<Vector4f> row_;
};

}  // namespace zadaradud::particle_image_detail
