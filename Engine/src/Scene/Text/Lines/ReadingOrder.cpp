#include "Scene/Text/Lines/ReadingOrder.h"

#include <fribidi.h>

#include <algorithm>

#include "Scene/Text/Lines/LineRun.h"

namespace zadaradud {
namespace {

// Every character that runs from the right, or turns others, lies behind these.
constexpr char32_t kFirstFromRight = 0x590;

bool IsPlain(std::u32string_view text) {
  return std::ranges::all_of(text, [](char32_t c) { return c < kFirstFromRight; });
}

struct BidiText {
  explicit BidiText(std::u32string_view text)
      : characters(text.begin(), text.end()), length(static_cast<FriBidiStrIndex>(text.size())), types(text.size()) {
    fribidi_get_bidi_types(characters.data(), length, types.data());
  }

  std::vector<FriBidiChar> characters;
  FriBidiStrIndex length;
  std::vector<FriBidiCharType> types;
};

}  // namespace

bool RunsFromRight(std::u32string_view paragraph) {
  if (IsPlain(paragraph)) return false;
  const BidiText text(paragraph);
  return fribidi_get_par_direction(text.types.data(), text.length) == FRIBIDI_PAR_RTL;
}

std::vector<std::uint8_t> EmbeddingLevels(std::u32string_view text, bool fromRight) {
  std::vector<std::uint8_t> levels(text.size(), fromRight ? 1 : 0);
  if (!fromRight && IsPlain(text)) return levels;
  const BidiText bidi(text);
  std::vector<FriBidiBracketType> brackets(text.size());
  fribidi_get_bracket_types(bidi.characters.data(), bidi.length, bidi.types.data(), brackets.data());
  FriBidiParType direction = fromRight ? FRIBIDI_PAR_RTL : FRIBIDI_PAR_LTR;
  std::vector<FriBidiLevel> found(text.size());
  if (fribidi_get_par_embedding_levels_ex(bidi.types.data(), brackets.data(), bidi.length, &direction, found.data()) !=
      0)
    std::ranges::copy(found, levels.begin());
  return levels;
}

void ReverseClusters(std::span<GlyphRun> glyphs) {
  std::ranges::reverse(glyphs);
  for (auto from = glyphs.begin(); from != glyphs.end();) {
    const auto to = EndOfCluster(from, glyphs.end());
    std::reverse(from, to);
    from = to;
  }
}

void OrderForDrawing(LineRun& line) {
  // Blanks at the end stay there, where they don't push the others aside.
  const auto begin = line.glyphs.begin();
  const auto end = std::find_if(line.glyphs.rbegin(), line.glyphs.rend(), [](const GlyphRun& glyph) {
                     return !IsBlank(glyph.codePoint);
                   }).base();
  const auto deepest = std::ranges::max_element(begin, end, {}, &GlyphRun::level);
  if (deepest == end || deepest->level == 0) return;
  for (int level = deepest->level; level > 0; --level) {
    const auto within = [level](const GlyphRun& glyph) { return glyph.level >= level; };
    for (auto from = std::find_if(begin, end, within); from != end;) {
      const auto to = std::find_if_not(from, end, within);
      ReverseClusters({from, to});
      from = std::find_if(to, end, within);
    }
  }
  line.Remeasure();
}

}  // namespace zadaradud
