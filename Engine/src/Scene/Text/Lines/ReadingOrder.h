// Which way text runs, for lines in scripts that are written from the right, and for lines that mix them with others.
// Clusters stay in the order in which they are read until their line is finished; their glyphs always lie as drawn.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

namespace zadaradud {

struct GlyphRun;
struct LineRun;

// The first letter of a paragraph decides.
bool RunsFromRight(std::u32string_view paragraph);

// For each character of a text, whose paragraph runs that way, how deep it is embedded. Odd levels run from the right.
std::vector<std::uint8_t> EmbeddingLevels(std::u32string_view text, bool fromRight);

void ReverseClusters(std::span<GlyphRun> glyphs);

// Puts a line that is in reading order into the order in which it is drawn, from the left.
void OrderForDrawing(LineRun& line);

}  // namespace zadaradud
