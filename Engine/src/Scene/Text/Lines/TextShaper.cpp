#include "Scene/Text/Lines/TextShaper.h"

#include <hb.h>

#include <algorithm>
#include <cmath>
#include <optional>

#include "Scene/Text/Fonts/FaceChain.h"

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

std::vector<GlyphRun> TextShaper::ShapeParagraph(std::u32string_view paragraph) {
  std::vector<GlyphRun> glyphs;
  glyphs.reserve(paragraph.size());
  std::optional<std::uint8_t> current;
  for (std::uint32_t place = 0; place < paragraph.size(); ++place) {
    const char32_t c = paragraph[place];
    const std::optional<std::uint8_t> face = current && JoinsAnyRun(c) ? current : chain_.FaceFor(c);
    if (!face) continue;
    if (current && face != current) ShapeRun(*current, glyphs);
    current = face;
    run_.push_back(c);
    places_.push_back(place);
  }
  if (current) ShapeRun(*current, glyphs);
  return glyphs;
}

void TextShaper::ShapeRun(std::uint8_t faceIndex, std::vector<GlyphRun>& glyphs) {
  FontFace& face = *chain_[faceIndex].face;
  const float scale = chain_[faceIndex].bitmapScale;
  const auto pixels = [scale](hb_position_t length) { return std::floor(static_cast<float>(length) * scale / 64); };

  hb_buffer_t* const buffer = buffer_.get();
  const int length = static_cast<int>(run_.size());
  hb_buffer_clear_contents(buffer);
  hb_buffer_add_utf32(buffer, run_.data(), length, 0, length);
  hb_buffer_guess_segment_properties(buffer);
  hb_shape(face.harfBuzz(), buffer, nullptr, 0);

  const unsigned count = hb_buffer_allocation_successful(buffer) ? hb_buffer_get_length(buffer) : 0;
  const hb_glyph_info_t* const shaped = hb_buffer_get_glyph_infos(buffer, nullptr);
  const hb_glyph_position_t* const positions = hb_buffer_get_glyph_positions(buffer, nullptr);
  for (unsigned i = 0; i < count; ++i) {
    const std::size_t source = std::min<std::size_t>(shaped[i].cluster, run_.size() - 1);
    GlyphRun glyph{.codePoint = run_[source],
                   .advance = pixels(positions[i].x_advance) + letterSpacing_,
                   .faceIndex = faceIndex,
                   .glyphIndex = shaped[i].codepoint,
                   .cluster = places_[source],
                   .offsetX = pixels(positions[i].x_offset),
                   .offsetY = pixels(positions[i].y_offset)};
    // Most fonts lack the tab, and would show their box for missing characters.
    if (glyph.glyphIndex != 0 || !JoinsAnyRun(glyph.codePoint)) SetInk(glyph, face.BoxOf(glyph.glyphIndex), scale);
    glyphs.push_back(glyph);
  }
  run_.clear();
  places_.clear();
}

}  // namespace zadaradud
