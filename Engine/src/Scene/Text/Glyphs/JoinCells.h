// Letters must not show where they overlap, as joined scripts do: each of their soft edges would cover once more what
// the other has covered. So they are joined into one cell, in which every point belongs to the letter that covers it
// most.
#pragma once

#include <memory>
#include <vector>

#include "Scene/Text/Glyphs/GlyphAtlas.h"

namespace zadaradud {

// A glyph's cell where it lies in the layer, with y upwards.
struct PlacedCell {
  const GlyphCell* cell = nullptr;
  float left = 0, top = 0;
  bool rim = true, letter = true;  // what is drawn of it: outline and shadow, and the letter itself

  float right() const { return left + cell->scale * static_cast<float>(cell->width); }
  float bottom() const { return top - cell->scale * static_cast<float>(cell->height); }
};

// An atlas for this text alone, to which the cells then belong. Emoji share only the rim of the letters beside them.
// Null, and nothing is changed, when no letters overlap or a text is too large. Distance fields overlap `reach` pixels
// beyond the ink, up to their margin.
std::unique_ptr<GlyphAtlas> JoinOverlappingCells(std::vector<PlacedCell>& cells, GlyphAtlas& atlas, float reach);

}  // namespace zadaradud
