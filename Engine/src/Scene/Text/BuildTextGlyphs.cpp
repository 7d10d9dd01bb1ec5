#include "Scene/Text/BuildTextGlyphs.h"

#include <cmath>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "Platform/Dispatch/Numbers.h"
#include "Scene/Text/Fonts/FaceChain.h"
#include "Scene/Text/Glyphs/AtlasCache.h"
#include "Scene/Text/Glyphs/DistanceField.h"
#include "Scene/Text/Glyphs/FillAtlas.h"
#include "Scene/Text/Glyphs/JoinCells.h"
#include "Scene/Text/Lines/TypesetText.h"
#include "Scene/Text/TextAlignment.h"
#include "Scene/Text/TextLayerState.h"

namespace zadaradud {
namespace {

// Distance fields have one size, whatever that of the text.
std::string AtlasName(const FaceChain& chain, bool distanceField) {
  const std::string kind = distanceField ? "df|" : "mono|";
  if (chain.empty()) return kind + "boxes";
  return kind + chain[0].name + (distanceField ? "" : "|" + dispatch::writeFixed(chain[0].pointSize, 6));
}

// Visits the visible glyphs with their pen and baseline, counted from the card's top left corner and downwards.
template <class Visit>
void ForEachVisibleGlyph(const TypesetLines& set, TextHorizontalAlign align, const Visit& visit) {
  const TextLayerLayout& layout = set.layout;
  const float share = align == TextHorizontalAlign::Right ? 1 : align == TextHorizontalAlign::Center ? 0.5f : 0;
  for (std::size_t i = 0; i < set.lines.size(); ++i) {
    const LineRun& line = set.lines[i];
    const float baseline = layout.blockTop + layout.padding.y() + layout.lineAdvance * static_cast<float>(i);
    float pen = layout.padding.x() - layout.blockLeft + (set.block.widestLine - line.width()) * share;
    for (const GlyphRun& glyph : line.glyphs) {
      if (glyph.visible) visit(glyph, pen, baseline);
      pen += glyph.advance;
    }
  }
}

void AddQuads(const std::vector<PlacedCell>& placed, float atlasSize, TextGlyphBuild& build) {
  const auto inAtlas = [atlasSize](std::uint32_t at) { return static_cast<float>(at) / atlasSize; };
  for (const PlacedCell& at : placed) {
    const GlyphCell& cell = *at.cell;
    const TextGlyphQuad quad{at.left,
                             at.bottom(),
                             at.right(),
                             at.top,
                             inAtlas(cell.x),
                             inAtlas(cell.y),
                             inAtlas(cell.x + cell.width),
                             inAtlas(cell.y + cell.height)};
    if (at.letter) (cell.color ? build.colorGlyphs : build.glyphs).push_back(quad);
    if (at.rim && build.distanceField) build.rims.push_back(quad);
  }
}

// Gives the text's own atlas when it needs one.
std::unique_ptr<GlyphAtlas> AddGlyphs(const TypesetLines& set, const TextLayerState& state, const FaceChain& chain,
                                      GlyphAtlas& atlas, TextGlyphBuild& build) {
  const GlyphCells cells = FillAtlas(atlas, chain, set.lines);
  const TextLayerRenderBounds card = TextLayerRenderBoundsForLayout(set.layout);
  // Coverage is sharp only on whole pixels.
  const auto snapped = [&build](float at) { return build.distanceField ? at : std::round(at); };

  std::vector<PlacedCell> placed;
  const TextHorizontalAlign align = ParseTextHorizontalAlign(state.horizontalAlign);
  ForEachVisibleGlyph(set, align, [&](const GlyphRun& glyph, float pen, float baseline) {
    const GlyphCell* const cell = cells.at(GlyphIdOf(glyph));
    if (!cell) return;
    placed.push_back({cell, card.left + glyph.offsetX + snapped(pen) - cell->originX * cell->scale,
                      card.top - snapped(baseline) + glyph.offsetY + cell->originY * cell->scale});
  });

  std::unique_ptr<GlyphAtlas> own;
  // Sharp fields lose a little by that, and where they are opaque they lie over each other unseen.
  if (TextShowsOverlaps(state))
    own = JoinOverlappingCells(placed, atlas, TextStyleActive(state.style) ? kFieldMargin : 1);
  AddQuads(placed, static_cast<float>((own ? *own : atlas).size()), build);
  return own;
}

void AddBoxes(const TypesetLines& set, TextHorizontalAlign align, GlyphAtlas& atlas, TextGlyphBuild& build) {
  const GlyphCell* const cell = SolidCell(atlas);
  if (!cell) return;
  const TextLayerRenderBounds card = TextLayerRenderBoundsForLayout(set.layout);
  const auto size = static_cast<float>(atlas.size());
  const float s = (static_cast<float>(cell->x) + 1.5f) / size, t = (static_cast<float>(cell->y) + 1.5f) / size;
  ForEachVisibleGlyph(set, align, [&](const GlyphRun& box, float pen, float baseline) {
    build.glyphs.push_back({card.left + std::floor(pen), card.top - std::ceil(baseline),
                            card.left + std::ceil(pen + box.inkRight), card.top - std::floor(baseline - box.inkTop), s,
                            t, s, t});
  });
  if (build.distanceField) build.rims = build.glyphs;
}

}  // namespace

TextGlyphBuild BuildTextGlyphs(const TextLayerState& state) {
  const std::lock_guard lock(g_freetype_mutex);
  FaceChain chain(state);
  const TypesetLines set = TypesetText(state, chain);

  TextGlyphBuild build{set.layout, TextUsesDistanceField(state)};
  GlyphAtlas& shared = SharedAtlases().For(AtlasName(chain, build.distanceField), build.distanceField);
  std::unique_ptr<GlyphAtlas> own;
  if (chain.empty())
    AddBoxes(set, ParseTextHorizontalAlign(state.horizontalAlign), shared, build);
  else
    own = AddGlyphs(set, state, chain, shared, build);
  GlyphAtlas& atlas = own ? *own : shared;
  build.atlas = atlas.HandOutPicture();
  if (!build.colorGlyphs.empty()) build.colorAtlas = atlas.HandOutColorPicture();
  return build;
}

}  // namespace zadaradud
