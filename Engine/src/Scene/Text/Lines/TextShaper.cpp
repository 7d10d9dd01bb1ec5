#include "Scene/Text/Lines/TextShaper.h"

#include <freetype/freetype.h>
#include <hb.h>

#include <algorithm>
#include <cmath>
#include <optional>

#include "Scene/Text/Fonts/FaceChain.h"
#include "Scene/Text/Lines/ReadingOrder.h"

namespace zadaradud {
namespace {

// Blanks take the width of their neighbours' font; joiners and variation selectors hold an emoji together.
bool JoinsAnyRun(char32_t c) {
  return IsBlank(c) || c == 0x200D || (c >= 0xFE00 && c <= 0xFE0F) || (c >= 0xE0100 && c <= 0xE01EF);
}

void SetInk(GlyphRun& glyph, const GlyphBox& box, float scale) {
  if (box.empty()) return;
  glyph.visible = true;
  glyph.inkLeft = glyph.offsetX + static_cast<float>(box.left) * scale;
  glyph.inkRight = glyph.inkLeft + static_cast<float>(box.width) * scale;
  glyph.inkTop = glyph.offsetY + static_cast<float>(box.top) * scale;
  glyph.inkBottom = glyph.inkTop - static_cast<float>(box.rows) * scale;
}

}  // namespace

TextShaper::TextShaper(FaceChain& chain, float letterSpacing)
    : chain_(chain), letterSpacing_(letterSpacing), buffer_(hb_buffer_create(), hb_buffer_destroy) {}

std::vector<GlyphRun> TextShaper::ShapeText(std::u32string_view text, bool fromRight) {
  const std::vector<std::uint8_t> levels = EmbeddingLevels(text, fromRight);
  std::vector<GlyphRun> glyphs;
  glyphs.reserve(text.size());
  std::optional<std::uint8_t> current;
  std::uint8_t level = 0;
  for (std::uint32_t place = 0; place < text.size(); ++place) {
    const std::optional<std::uint8_t> face = FaceAfter(current, text[place]);
    if (!face) continue;
    if (current && (face != current || levels[place] != level)) ShapeRun(*current, level, glyphs);
    current = face;
    level = levels[place];
    run_.push_back(text[place]);
    places_.push_back(place);
  }
  if (current) ShapeRun(*current, level, glyphs);
  return glyphs;
}

std::optional<std::uint8_t> TextShaper::FaceAfter(std::optional<std::uint8_t> current, char32_t c) {
  if (!current || !JoinsAnyRun(c)) return chain_.FaceFor(c);
  // Emoji are as wide as several letters, and so are the blanks of their fonts.
  const bool wide = IsBlank(c) && FT_HAS_COLOR(chain_[*current].face->freeType());
  return wide ? chain_.FaceFor(U' ') : current;
}

void TextShaper::ShapeRun(std::uint8_t faceIndex, std::uint8_t level, std::vector<GlyphRun>& glyphs) {
  FontFace& face = *chain_[faceIndex].face;
  const float scale = chain_[faceIndex].bitmapScale;
  const auto pixels = [scale](hb_position_t length) { return std::floor(static_cast<float>(length) * scale / 64); };

  hb_buffer_t* const buffer = buffer_.get();
  const int length = static_cast<int>(run_.size());
  hb_buffer_clear_contents(buffer);
  hb_buffer_add_utf32(buffer, run_.data(), length, 0, length);
  const bool fromRight = level % 2 != 0;
  hb_buffer_set_direction(buffer, fromRight ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
  hb_buffer_guess_segment_properties(buffer);  // the script and the language
  hb_shape(face.harfBuzz(), buffer, nullptr, 0);

  const unsigned count = hb_buffer_allocation_successful(buffer) ? hb_buffer_get_length(buffer) : 0;
  const hb_glyph_info_t* const shaped = hb_buffer_get_glyph_infos(buffer, nullptr);
  const hb_glyph_position_t* const positions = hb_buffer_get_glyph_positions(buffer, nullptr);
  for (unsigned i = 0; i < count; ++i) {
    const std::size_t source = std::min<std::size_t>(shaped[i].cluster, run_.size() - 1);
    GlyphRun glyph{.codePoint = run_[source],
                   .advance = pixels(positions[i].x_advance) + letterSpacing_,
                   .faceIndex = faceIndex,
                   .level = level,
                   .glyphIndex = shaped[i].codepoint,
                   .cluster = places_[source],
                   .offsetX = pixels(positions[i].x_offset),
                   .offsetY = pixels(positions[i].y_offset)};
    // Most fonts lack the tab, and would show their box for missing characters.
    if (glyph.glyphIndex != 0 || !JoinsAnyRun(glyph.codePoint)) SetInk(glyph, face.BoxOf(glyph.glyphIndex), scale);
    glyphs.push_back(glyph);
  }
  if (fromRight) std::reverse(glyphs.end() - count, glyphs.end());
  run_.clear();
  places_.clear();
}

}  // namespace zadaradud
