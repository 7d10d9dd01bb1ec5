#include "Scene/Text/Lines/EndWithEllipsis.h"

#include <algorithm>
#include <string>

namespace zadaradud {
namespace {

constexpr std::u32string_view kEllipsis = U"\u2026";

// Every try shapes the line anew, for the ellipsis may be kerned with what stands before it. Glyphs without width could
// make that go on for very long; after so many code points the advances alone decide.
constexpr std::size_t kMostReshaped = 100'000;

LineRun LineOf(std::u32string_view text, const LineShaper& shape) {
  LineRun line;
  line.glyphs = shape(text);
  line.Remeasure();
  return line;
}

// A place before, between or behind the glyphs of a line.
struct Cut {
  float pen;
  std::size_t end;  // of the text before it, in the paragraph
};

std::vector<Cut> CutsOf(const LineRun& line, std::size_t start, std::size_t paragraphSize) {
  std::vector<Cut> cuts{{0, start}};
  for (const GlyphRun& glyph : line.glyphs) {
    const std::size_t end = std::min<std::size_t>(glyph.cluster + 1, paragraphSize);
    cuts.push_back({cuts.back().pen + glyph.advance, std::max(cuts.back().end, end)});
  }
  return cuts;
}

}  // namespace

LineRun EndWithEllipsis(const LineRun& line, std::u32string_view paragraph, std::size_t start, float width,
                        const LineShaper& shape) {
  const std::u32string_view ellipsis = shape(kEllipsis).empty() ? U"..." : kEllipsis;
  const float ellipsisWidth = LineOf(ellipsis, shape).inkRight;
  const auto textBefore = [&](const Cut& cut) { return std::u32string(paragraph.substr(start, cut.end - start)); };
  std::size_t reshaped = 0;
  const auto fits = [&](const Cut& cut) {
    if (width == 0) return true;
    if (cut.pen > width) return false;  // blanks never wrap, so any number of them may lie out there
    reshaped += cut.end - start + 1;
    if (reshaped > kMostReshaped) return cut.pen + ellipsisWidth <= width;
    return LineOf(textBefore(cut).append(ellipsis), shape).inkRight <= width;
  };

  const std::vector<Cut> cuts = CutsOf(line, start, paragraph.size());
  const auto cut = std::find_if(cuts.rbegin(), cuts.rend(), fits);
  if (cut == cuts.rend()) return {};
  std::u32string text = textBefore(*cut);
  while (!text.empty() && IsBlank(text.back())) text.pop_back();
  if (!text.ends_with(kEllipsis)) text += ellipsis;
  return LineOf(text, shape);
}

}  // namespace zadaradud
