// What the drawers of whole pictures have in common. All of them use Shaders/Present.vert.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "Platform/Gpu/Commands.h"

namespace zadaradud::metal {

// x and y in clip space, then the place in the picture: bottom left, top left, bottom right, top right.
using PictureCorners = std::array<float, 16>;
inline constexpr PictureCorners kPresentVertices{-1, -1, 0, 1, -1, 1, 0, 0, 1, -1, 1, 1, 1, 1, 1, 0};
inline constexpr PictureCorners kPresentVerticesFlipped{-1, -1, 1, 1, -1, 1, 1, 0, 1, -1, 0, 1, 1, 1, 0, 0};

// Where a picture lies, in pixels of a target that it may reach far beyond.
struct PicturePlace {
  double x = 0, y = 0, width = 1, height = 1;
  bool flipped = false;
};

// Sets viewport and corners for what shows of the picture, as if that were a picture of its own: the whole may be
// larger than a GPU can draw.
void SetVisiblePart(gpu::RenderEncoder& encoder, const PicturePlace& place, const gpu::TextureDesc& target);

// Whether a target of this format takes linear colours, and encodes them by itself if it has to.
bool IsLinearFormat(gpu::Format format);

template <std::size_t N>
std::vector<std::uint32_t> ShaderWords(const std::uint32_t (&code)[N]) {
  return {code, code + N};
}

inline std::string OrUnknown(std::string error) { return error.empty() ? "unknown error" : std::move(error); }

}  // namespace zadaradud::metal
