// A glyph on its way into an atlas. Its cell is known before anything is drawn, so that only what finds room is.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "Scene/Text/Fonts/FaceChain.h"
#include "Scene/Text/Glyphs/GlyphAtlas.h"
#include "Scene/Text/Glyphs/OutlineField.h"

namespace zadaradud {

struct PlannedGlyph {
  GlyphCell cell;
  GlyphOutline outline;              // without a shape, the glyph comes from FreeType's bitmap
  std::vector<std::uint8_t> pixels;  // for the atlas, once they are drawn
};

// Nothing for a glyph that has no picture, or too large a one.
std::optional<PlannedGlyph> PlanGlyph(const FaceChain::Link& font, std::uint32_t glyph, bool distanceField);

void DrawFromBitmap(PlannedGlyph& plan, FontFace& face, std::uint32_t glyph, bool distanceField);

}  // namespace zadaradud
