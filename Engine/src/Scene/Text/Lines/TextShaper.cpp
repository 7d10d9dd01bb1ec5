#include "Scene/Text/Lines/TextShaper.h"

#include <freetype/freetype.h>

#include <cmath>
#include <span>

#include "Scene/Text/Fonts/FaceChain.h"
#include "Scene/Text/Lines/ReadingOrder.h"

namespace zadaradud {
namespace {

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
  std::optional<Run> run;
  for (const Cluster& cluster : ClustersOf(text)) {
    const std::uint8_t level = levels[cluster.begin];
    const auto face = FaceAfter(run, text.substr(cluster.begin, cluster.end - cluster.begin));
    if (!face) continue;
    if (run && run->end == cluster.begin && run->script == cluster.script && run->level == level &&
        run->faceIndex == *face) {
      run->end = cluster.end;
      continue;
    }
    if (run) ShapeRun(text, *run, glyphs);
    run = Run{cluster, level, *face};
  }
  if (run) ShapeRun(text, *run, glyphs);
  return glyphs;
}

// Blanks take the width of their neighbours' font. But emoji are as wide as several letters, and so are their blanks.
std::optional<std::uint8_t> TextShaper::FaceAfter(const std::optional<Run>& run, std::u32string_view cluster) {
  if (!run || !IsBlank(cluster.front())) return chain_.FaceFor(cluster);
  return FT_HAS_COLOR(chain_[run->faceIndex].face->freeType()) ? chain_.FaceFor(U" ") : run->faceIndex;
}

void TextShaper::ShapeRun(std::u32string_view text, const Run& run, std::vector<GlyphRun>& glyphs) {
  FontFace& face = *chain_[run.faceIndex].face;
  const float scale = chain_[run.faceIndex].bitmapScale;
  const auto pixels = [scale](hb_position_t length) { return std::floor(static_cast<float>(length) * scale / 64); };

  hb_buffer_t* const buffer = buffer_.get();
  hb_buffer_clear_contents(buffer);
  hb_buffer_add_utf32(buffer, reinterpret_cast<const std::uint32_t*>(text.data()), static_cast<int>(text.size()),
                      static_cast<unsigned>(run.begin), static_cast<int>(run.end - run.begin));
  const bool fromRight = run.level % 2 != 0;
  hb_buffer_set_direction(buffer, fromRight ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
  // Some scripts have rules that would take a family of emoji apart.
  hb_buffer_set_script(buffer, FT_HAS_COLOR(face.freeType()) ? HB_SCRIPT_COMMON : run.script);
  hb_buffer_guess_segment_properties(buffer);  // the language
  hb_shape(face.harfBuzz(), buffer, nullptr, 0);

  const unsigned count = hb_buffer_allocation_successful(buffer) ? hb_buffer_get_length(buffer) : 0;
  const hb_glyph_info_t* const shaped = hb_buffer_get_glyph_infos(buffer, nullptr);
  const hb_glyph_position_t* const positions = hb_buffer_get_glyph_positions(buffer, nullptr);
  const std::size_t first = glyphs.size();
  float advance = 0;  // of the cluster
  for (unsigned i = 0; i < count; ++i) {
    const std::uint32_t cluster = shaped[i].cluster;
    GlyphRun glyph{.codePoint = text[cluster],
                   .advance = pixels(positions[i].x_advance),
                   .faceIndex = run.faceIndex,
                   .level = run.level,
                   .glyphIndex = shaped[i].codepoint,
                   .cluster = cluster,
                   .offsetX = pixels(positions[i].x_offset),
                   .offsetY = pixels(positions[i].y_offset)};
    advance += glyph.advance;
    if (i + 1 == count || shaped[i + 1].cluster != cluster) {
      if (advance != 0) glyph.advance += letterSpacing_;
      advance = 0;
    }
    // Most fonts lack the tab, and would show their box for missing characters.
    if (glyph.glyphIndex != 0)
      SetInk(glyph, face.BoxOf(glyph.glyphIndex), scale);
    else if (!IsBlank(glyph.codePoint))
      continue;
    glyphs.push_back(glyph);
  }
  if (fromRight) ReverseClusters(std::span(glyphs).subspan(first));
}

}  // namespace zadaradud
