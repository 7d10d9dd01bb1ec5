#include "Scene/Text/Lines/EndWithEllipsis.h"

#include <algorithm>
#include <span>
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

// A place before, between or behind the clusters of a line.
struct Cut {
  float pen;
  std::size_t end;  // of the text before it
};

std::vector<Cut> CutsOf(const LineRun& line, std::size_t start, std::size_t lineEnd) {
  std::vector<Cut> cuts{{0, start}};
  float pen = 0;
  for (auto from = line.glyphs.begin(), to = from; from != line.glyphs.end(); from = to) {
    to = EndOfCluster(from, line.glyphs.end());
    for (const GlyphRun& glyph : std::span(from, to)) pen += glyph.advance;
    cuts.push_back({pen, to == line.glyphs.end() ? lineEnd : to->cluster});
  }
  return cuts;
}

}  // namespace

LineRun EndWithEllipsis(const LineRun& line, std::u32string_view text, std::size_t start, float width,
                        const LineShaper& shape) {
  const std::u32string_view ellipsis = shape(kEllipsis).empty() ? U"..." : kEllipsis;
  const float ellipsisWidth = LineOf(ellipsis, shape).inkRight;
  const auto textBefore = [&](const Cut& cut) { return std::u32string(text.substr(start, cut.end - start)); };
  std::size_t reshaped = 0;
  const auto fits = [&](const Cut& cut) {
    if (width == 0) return true;
    if (cut.pen > width) return false;  // blanks never wrap, so any number of them may lie out there
    reshaped += cut.end - start + 1;
    if (reshaped > kMostReshaped) return cut.pen + ellipsisWidth <= width;
    return LineOf(textBefore(cut).append(ellipsis), shape).inkRight <= width;
  };

  const std::vector<Cut> cuts = CutsOf(line, start, text.size());
  const auto cut = std::find_if(cuts.rbegin(), cuts.rend(), fits);
  if (cut == cuts.rend()) return {};
  std::u32string kept = textBefore(*cut);
  while (!kept.empty() && IsBlank(kept.back())) kept.pop_back();
  if (!kept.ends_with(kEllipsis)) kept += ellipsis;
  return LineOf(kept, shape);
}

}  // namespace zadaradud
