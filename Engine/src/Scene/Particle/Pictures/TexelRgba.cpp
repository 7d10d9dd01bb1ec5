#include "Scene/Particle/Pictures/TexelRgba.h"

namespace zadaradud {
namespace {

constexpr std::uint32_t Packed(std::uint32_t r, std::uint32_t g, std::uint32_t b, std::uint32_t a = 255) {
  return r | g << 8 | b << 16 | a << 24;
}

struct Colour565 {
  explicit Colour565(std::uint32_t bits)
      : r((bits >> 11) * 8 + (bits >> 11) / 4),
        g((bits >> 5 & 63) * 4 + (bits >> 5 & 63) / 16),
        b((bits & 31) * 8 + (bits & 31) / 4) {}

  std::uint32_t r, g, b;
};

std::uint32_t Mixed(Colour565 first, std::uint32_t a, Colour565 second, std::uint32_t b) {
  return Packed((first.r * a + second.r * b) / (a + b), (first.g * a + second.g * b) / (a + b),
                (first.b * a + second.b * b) / (a + b));
}

std::uint32_t PlainAlpha(const std::uint8_t* block, int texel) {
  return (block[texel / 2] >> (texel % 2 * 4) & 15) * 17;
}

std::uint32_t InterpolatedAlpha(const std::uint8_t* block, int texel) {
  std::uint64_t codes = 0;
  for (int i = 0; i < 6; ++i) codes |= std::uint64_t(block[2 + i]) << (8 * i);
  const std::uint32_t code = codes >> (3 * texel) & 7, first = block[0], second = block[1];
  if (code < 2) return block[code];
  if (first > second) return ((8 - code) * first + (code - 1) * second) / 7;
  if (code >= 6) return code == 6 ? 0 : 255;
  return ((6 - code) * first + (code - 1) * second) / 5;
}

// The bytes of one texel or block; null when the level ends before them.
const std::uint8_t* Unit(const ImageData& level, std::int64_t index, std::int64_t bytes) {
  return index < level.byteSize / bytes ? &level.pixels[index * bytes] : nullptr;
}

}  // namespace

std::uint32_t texel_detail::Bc1Colour(const std::uint8_t* block, std::int32_t x, std::int32_t y,
                                      bool alwaysFourColours) {
  const std::uint32_t first = block[0] | block[1] << 8, second = block[2] | block[3] << 8;
  const Colour565 c0(first), c1(second);
  const bool four = second < first || alwaysFourColours;
  switch (block[4 + (y & 3)] >> ((x & 3) * 2) & 3) {
    case 0:
      return Packed(c0.r, c0.g, c0.b);
    case 1:
      return Packed(c1.r, c1.g, c1.b);
    case 2:
      return four ? Mixed(c0, 2, c1, 1) : Mixed(c0, 1, c1, 1);
    default:
      return four ? Mixed(c0, 1, c1, 2) : 0;
  }
}

std::uint32_t TexelRgba(const ImageData& level, TextureFormat format, std::int32_t x, std::int32_t y) {
  if (x < 0 || y < 0 || x >= level.width || y >= level.height || !level.pixels || level.byteSize <= 0) return 0;
  const std::int64_t texel = std::int64_t(y) * level.width + x;
  const std::int64_t block = y / 4 * ((std::int64_t(level.width) + 3) / 4) + x / 4;
  switch (format) {
    case TextureFormat::Dxt1: {
      const std::uint8_t* const p = Unit(level, block, 8);
      return p ? texel_detail::Bc1Colour(p, x, y, false) : 0;
    }
    case TextureFormat::Dxt3:
    case TextureFormat::Dxt5: {
      const std::uint8_t* const p = Unit(level, block, 16);
      if (!p) return 0;
      const int inBlock = y % 4 * 4 + x % 4;
      const std::uint32_t alpha =
          format == TextureFormat::Dxt3 ? PlainAlpha(p, inBlock) : InterpolatedAlpha(p, inBlock);
      return (texel_detail::Bc1Colour(p + 8, x, y, true) & 0xFFFFFF) | alpha << 24;
    }
    case TextureFormat::Rgba8: {
      const std::uint8_t* const p = Unit(level, texel, 4);
      return p ? Packed(p[0], p[1], p[2], p[3]) : 0;
    }
    case TextureFormat::Rg8: {
      const std::uint8_t* const p = Unit(level, texel, 2);
      return p ? Packed(p[0], p[1], 0) : 0;
    }
    case TextureFormat::R8: {
      const std::uint8_t* const p = Unit(level, texel, 1);
      return p ? Packed(p[0], 0, 0) : 0;
    }
    default:
      return 0xFFFFFFFF;
  }
}

}  // namespace zadaradud
