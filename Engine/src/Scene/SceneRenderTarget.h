#pragma once

#include <cstdint>
#include <string>

#include "Scene/TextureFormat.h"
#include "Utils/Linalg.h"

namespace zadaradud {

// Down keeps at least 2 pixels a side, Nearest at least 4.
enum class SizeRounding : std::int32_t { Nearest = 0, Down = 1 };

// What a picture that the scene draws into should be like. The renderer gives it its size in pixels and its texture.
struct SceneRenderTarget {
  std::int32_t width = 0, height = 0;
  std::int32_t baseWidth = 0, baseHeight = 0;  // before any scaling; below 1 lets the renderer find it
  bool clearOnFirstUse = false;                // the first draw of a frame clears it, so nothing earlier matters
  bool hasDepth = false;
  bool mipmapped = false;
  std::uint32_t mipLevels = 1;
  TextureSample sample{TextureWrap::Clamp, TextureWrap::Clamp, TextureFilter::Linear, TextureFilter::Linear};
  bool screenBound = false;  // its size follows the output
  std::string relativeTo;    // the target whose size it scales, when it is bound but no root
  bool screenRoot = false;   // sized straight from the output
  double scale = 1.0;
  SizeRounding sizeRounding = SizeRounding::Nearest;
  std::uint32_t sampleCount = 1;  // as asked for; the device may offer fewer
  TextureFormat format = TextureFormat::Rgba8;
  bool persistent = false;       // read before it is written, so its contents outlive the frame
  bool fixedResolution = false;  // width and height stand, whatever the output
  Vector4f clearColor;
};

}  // namespace zadaradud
