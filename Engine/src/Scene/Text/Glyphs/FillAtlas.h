// Brings the glyphs of a text into an atlas. Inside g_freetype_mutex.
#pragma once

#include <cstdint>
#include <span>
#include <unordered_map>

#include "Scene/Text/Glyphs/GlyphAtlas.h"
#include "Scene/Text/Lines/LineRun.h"

namespace zadaradud {

class FaceChain;

// Tells the glyphs of one chain apart.
inline std::uint64_t GlyphIdOf(const GlyphRun& glyph) {
  return std::uint64_t{glyph.faceIndex} << 32 | glyph.glyphIndex;
}

// Of every visible glyph; null for one that can't be drawn or finds no room.
using GlyphCells = std::unordered_map<std::uint64_t, const GlyphCell*>;

// Only what the atlas lacks is drawn, and only once it has a place. A full atlas is emptied for this text.
GlyphCells FillAtlas(GlyphAtlas& atlas, const FaceChain& chain, std::span<const LineRun> lines);

// Three by three pixels of ink, for texts without a font.
const GlyphCell* SolidCell(GlyphAtlas& atlas);

}  // namespace zadaradud
