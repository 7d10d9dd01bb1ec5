#include "Scene/Text/Lines/TypesetText.h"

#include <freetype/freetype.h>

#include "Scene/Text/FiniteOr.h"
#include "Scene/Text/Fonts/FaceChain.h"
#include "Scene/Text/Fonts/PointSize.h"
#include "Scene/Text/Lines/BreakLines.h"
#include "Scene/Text/Lines/TextShaper.h"
#include "Scene/Text/TextLayerState.h"

namespace zadaradud {
namespace {

float LetterSpacing(const TextLayerState& state) { return FiniteOr(state.spacing.x(), 0); }
float Em(const TextLayerState& state) { return PixelsPerEm(UsablePointSize(state.pointSize)); }

std::vector<LineRun> BuildFreeTypeLines(const TextLayerState& state, FaceChain& chain) {
  TextShaper shaper(chain, LetterSpacing(state));
  return BreakLines(state.text, state,
                    [&shaper](std::u32string_view text, bool fromRight) { return shaper.ShapeText(text, fromRight); });
}

std::vector<LineRun> BuildFallbackLines(const TextLayerState& state) {
  return BreakLines(state.text, state,
                    [em = Em(state), spacing = LetterSpacing(state)](std::u32string_view text, bool) {
                      std::vector<GlyphRun> boxes;
                      for (const char32_t c : text) {
                        const bool visible = !IsBlank(c);
                        boxes.push_back({.codePoint = c,
                                         .advance = spacing + (c == U'\t' ? 4 : 1) * (0.6f * em),
                                         .visible = visible,
                                         .inkRight = visible ? 0.45f * em : 0,
                                         .inkTop = visible ? 0.9f * em : 0,
                                         .cluster = static_cast<std::uint32_t>(boxes.size())});
                      }
                      return boxes;
                    });
}

LineMetrics FaceMetrics(const TextLayerState& state, const FaceChain& chain) {
  const auto pixels = [](FT_Long sixtyFourths) { return static_cast<float>(sixtyFourths >> 6); };
  if (const auto& fitted = chain.fit().metrics; fitted && fitted->unitsPerEm > 0) {
    const FT_Fixed scale = FT_DivFix(FixedPixelsPerEm(state.pointSize), fitted->unitsPerEm);
    return {pixels(FT_MulFix(fitted->ascender, scale) + 63), pixels(FT_MulFix(fitted->descender, scale) + 63),
            pixels(FT_MulFix(fitted->ascender + fitted->descender + fitted->lineGap, scale) + 32)};
  }
  const FT_Size_Metrics& own = chain[0].face->freeType()->size->metrics;
  return {pixels(own.ascender), -pixels(own.descender), pixels(own.height)};
}

LineMetrics BoxMetrics(float em) { return {0.9f * em, 0.30000007f * em, 1.2f * em}; }

}  // namespace

TypesetLines TypesetText(const TextLayerState& state, FaceChain& chain) {
  TypesetLines set{chain.empty() ? BuildFallbackLines(state) : BuildFreeTypeLines(state, chain)};
  LineMetrics metrics = chain.empty() ? BoxMetrics(Em(state)) : FaceMetrics(state, chain);
  metrics.lineAdvance += FiniteOr(state.spacing.y(), 0);
  set.block = MeasureBlock(set.lines, metrics);
  set.layout = LayoutOfBlock(state, set.block);
  return set;
}

}  // namespace zadaradud
