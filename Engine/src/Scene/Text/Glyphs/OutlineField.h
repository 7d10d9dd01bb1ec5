// The distance field of a glyph's outline. It has three channels whose median is the distance, which keeps corners
// sharp.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

namespace msdfgen {
class Shape;
}

namespace zadaradud {

class FontFace;

// In ems, with y upwards.
struct GlyphOutline {
  std::shared_ptr<const msdfgen::Shape> shape;  // null for a glyph that has none, or one too large for a field
  double left = 0, bottom = 0;
  std::uint32_t fieldWidth = 0, fieldHeight = 0;
};

GlyphOutline ReadGlyphOutline(FontFace& face, std::uint32_t glyph);

// RGBA from the top. Takes milliseconds and no font, so any thread may do it.
std::vector<std::uint8_t> DistanceFieldOfOutline(const GlyphOutline& outline);

}  // namespace zadaradud
