// Reads a published atlas as the GPU does: between its pixels, and no further than its edges.
#pragma once

#include <cstdint>
#include <memory>

#include "Utils/Linalg.h"

namespace zadaradud {

struct Image;

class AtlasSampler {
 public:
  explicit AtlasSampler(std::shared_ptr<const Image> image);

  bool hasPixels() const { return pixels_ != nullptr; }
  float width() const { return static_cast<float>(width_); }
  float height() const { return static_cast<float>(height_); }

  // From 0 to 1; a picture of one channel gives it as opaque red. Transparent without pixels.
  Vector4f sample(float u, float v) const;

 private:
  Vector4f texel(int x, int y) const;

  std::shared_ptr<const Image> image_;
  const std::uint8_t* pixels_ = nullptr;
  int channels_ = 0, width_ = 0, height_ = 0;
};

}  // namespace zadaradud
