#include "Scene/Parse/Textures/WeTextureFormat.h"

#include <algorithm>
#include <cstddef>
#include <iterator>

namespace zadaradud {
namespace {

using enum TextureFormat;

constexpr WeTextureFormat kNone{-1, "", Rgba8, 0, Rgba8};

constexpr WeTextureFormat kFormats[] = {
    {0, "rgba8888", Rgba8, 4, Rgba8},
    {1, "rgb888", Rgba8, 4, Rgba8},
    {2, "rgb565", Rgba8, 4, Rgba8},
    kNone,
    {4, "dxt5", Dxt5, 0, Rgba8},
    kNone,
    {6, "dxt3", Dxt3, 0, Rgba8},
    {7, "dxt1", Dxt1, 0, Rgba8},
    {8, "rg88", Rg8, 2, Rg8},
    {9, "r8", R8, 1, R8},
    {10, "rg1616f", Rg16f, 4, Rg16f},
    {11, "r16f", R16f, 2, R16f},
    {12, "bc7", Bc7, 0, Rgba8},
    {13, "rgba1010102", Rgba1010102, 4, Rgba1010102},
    {14, "rgba16161616f", Rgba16f, 8, Rgba16f},
    {15, "rgb161616f", Rgba16f, 8, Rgba16f},
    kNone,
    {17, "rgba16161616", Rgba16, 8, Rgba16},
    {18, "rgb161616", Rgba16, 8, Rgba16},
    {19, "rgba16161616S", Rgba16Signed, 8, Rgba16Signed},
    {20, "rgb161616S", Rgba16Signed, 8, Rgba16Signed},
    {21, "rgba8888s", Rgba8, 4, Rgba8},
};

constexpr bool CodesAreIndices() {
  for (std::size_t i = 0; i < std::size(kFormats); ++i)
    if (kFormats[i].code >= 0 && kFormats[i].code != static_cast<std::int32_t>(i)) return false;
  return true;
}
static_assert(CodesAreIndices());

}  // namespace

const WeTextureFormat* WeFormatOfCode(std::int32_t code) {
  if (code < 0 || code >= std::ssize(kFormats) || kFormats[code].code < 0) return nullptr;
  return &kFormats[code];
}

const WeTextureFormat* WeFormatOfName(std::string_view name) {
  if (name.empty()) return nullptr;
  const auto* const found = std::ranges::find(kFormats, name, &WeTextureFormat::name);
  return found == std::end(kFormats) ? nullptr : found;
}

std::uint64_t WeStoredBytes(const WeTextureFormat& format, std::int32_t width, std::int32_t height,
                            std::int32_t slices) {
  if (width <= 0 || height <= 0 || slices <= 0) return 0;
  const std::uint64_t w = width, h = height, d = slices;
  if (format.bytesPerTexel != 0) return w * h * d * static_cast<std::uint64_t>(format.bytesPerTexel);
  return (w + 3) / 4 * ((h + 3) / 4) * d * (format.storage == Dxt1 ? 8 : 16);
}

}  // namespace zadaradud
