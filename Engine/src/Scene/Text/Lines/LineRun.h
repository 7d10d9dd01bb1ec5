// A line of glyphs. x counts from the pen to the right, y from the baseline upwards.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

namespace zadaradud {

// Where lines may break, and what justification widens.
inline bool IsBlank(char32_t c) { return c == U' ' || c == U'\t'; }

struct GlyphRun {
  char32_t codePoint = 0;  // the first of those that it stands for
  float advance = 0;       // with the letter spacing
  std::uint8_t faceIndex = 0;
  std::uint8_t level = 0;  // odd ones run from right to left; see ReadingOrder.h
  bool visible = false;    // without ink its box is all zeros
  float inkLeft = 0, inkRight = 0, inkTop = 0, inkBottom = 0;
  std::uint32_t glyphIndex = 0;
  std::uint32_t cluster = 0;  // where its first code point stands in its paragraph; the same for all of one cluster
  float offsetX = 0, offsetY = 0;
};

// Glyphs that were shaped as one character of their readers stand side by side.
template <class Iterator>
Iterator EndOfCluster(Iterator from, Iterator end) {
  return std::find_if(from, end, [from](const GlyphRun& glyph) { return glyph.cluster != from->cluster; });
}

struct LineRun {
  std::vector<GlyphRun> glyphs;
  float advance = 0;
  float inkLeft = 0, inkRight = 0, inkTop = 0, inkBottom = 0;  // of all glyphs, and of the line's origin
  bool wrapped = false;                                        // its paragraph goes on in the next line

  float width() const { return inkRight - inkLeft; }

  void Append(std::span<const GlyphRun> more) {
    glyphs.insert(glyphs.end(), more.begin(), more.end());
    for (const GlyphRun& glyph : more) Extend(glyph);
  }
  // After its glyphs were changed.
  void Remeasure() {
    advance = inkLeft = inkRight = inkTop = inkBottom = 0;
    for (const GlyphRun& glyph : glyphs) Extend(glyph);
  }

 private:
  void Extend(const GlyphRun& glyph) {
    inkLeft = std::min(inkLeft, advance + glyph.inkLeft);
    inkRight = std::max(inkRight, advance + glyph.inkRight);
    inkTop = std::max(inkTop, glyph.inkTop);
    inkBottom = std::min(inkBottom, glyph.inkBottom);
    advance += glyph.advance;
  }
};

}  // namespace zadaradud
