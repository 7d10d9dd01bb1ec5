// FreeType's picture of a glyph, at the size that the face has. Its extent is found first and without drawing, because
// a font decides for itself how large its glyphs are.
#pragma once

#include <cstdint>
#include <vector>

#include "Scene/Text/Fonts/FontFace.h"

namespace zadaradud {

GlyphBox MeasureGlyphBitmap(FT_FaceRec_* face, std::uint32_t glyph);

// Always as many pixels as the box has; blank when the glyph can't be drawn.
std::vector<std::uint8_t> RenderGlyphBitmap(FT_FaceRec_* face, std::uint32_t glyph, const GlyphBox& box);

}  // namespace zadaradud
