// Pixel buffers that come back when their last user lets go of them, on any thread, so that a playing clip allocates
// no planes. Buffers may outlive their pool.
#pragma once

#include <cstdint>
#include <memory>

#include "Platform/Gpu/PixelBuffer.h"

namespace media {

inline constexpr uint32_t kBgra = fourCharacterCode("BGRA");
inline constexpr uint32_t k420VideoRange = fourCharacterCode("420v"), k420FullRange = fourCharacterCode("420f");
inline constexpr uint32_t k420TenBitVideoRange = fourCharacterCode("x420");
inline constexpr uint32_t k420TenBitFullRange = fourCharacterCode("xf20");

constexpr uint32_t twoPlaneFormat(bool tenBit, bool fullRange) {
  if (tenBit) return fullRange ? k420TenBitFullRange : k420TenBitVideoRange;
  return fullRange ? k420FullRange : k420VideoRange;
}
constexpr bool isTenBit(uint32_t format) { return format == k420TenBitVideoRange || format == k420TenBitFullRange; }
constexpr bool isFullRange(uint32_t format) { return format == k420FullRange || format == k420TenBitFullRange; }

class PixelBufferPool {
 public:
  PixelBufferPool();

  // Of a two-plane format, with rows that have no padding. Texels and attachments are those of its last use.
  std::shared_ptr<PixelBuffer> take(uint32_t format, uint32_t width, uint32_t height);

 private:
  struct Shelf;
  std::shared_ptr<Shelf> shelf_;
};

}  // namespace media
