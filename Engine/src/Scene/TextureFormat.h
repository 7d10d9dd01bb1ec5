#pragma once

#include <cstdint>

namespace zadaradud {

// How the texels of an image or a render target are stored.
enum class TextureFormat : std::int32_t {
  Dxt1 = 0,
  Dxt3 = 1,
  Dxt5 = 2,
  Rgba8 = 3,
  Rg8 = 4,
  R8 = 5,
  Rgba16f = 6,
  Rg16f = 7,
  R16f = 8,
  Bc7 = 9,
  Rgba1010102 = 10,
  Rgba16 = 11,
  Rgba16Signed = 12,
  Depth32f = 13,  // render targets only
};

enum class TextureWrap : std::int32_t { Clamp = 0, Repeat = 1, ClampToBorder = 2 };
enum class TextureFilter : std::int32_t { Linear = 0, Nearest = 1 };

// How a shader reads between and beyond the texels; the renderer makes its samplers from this.
struct TextureSample {
  TextureWrap wrapS = TextureWrap::Repeat;
  TextureWrap wrapT = TextureWrap::Repeat;
  TextureFilter magFilter = TextureFilter::Nearest;
  TextureFilter minFilter = TextureFilter::Nearest;
  TextureFilter mipFilter = TextureFilter::Linear;
  std::uint8_t maxAnisotropy = 1;  // 1 is off
  bool compare = false;            // depth comparison

  friend bool operator==(const TextureSample&, const TextureSample&) = default;
};

}  // namespace zadaradud
