#include "Scene/Text/Lines/BreakLines.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <string>
#include <utility>

#include "Scene/Text/Lines/DecodeUtf8.h"
#include "Scene/Text/Lines/EndWithEllipsis.h"
#include "Scene/Text/Lines/ReadingOrder.h"
#include "Scene/Text/TextLayerState.h"

namespace zadaradud {
namespace {

bool IsBlankGlyph(const GlyphRun& glyph) { return IsBlank(glyph.codePoint); }

class LineBreaker {
 public:
  LineBreaker(const TextLimits& limits, const ParagraphShaper& shape)
      : shape_(shape),
        width_(limits.limitWidth && std::isfinite(limits.maxWidth) ? std::max(limits.maxWidth, 0.0f) : 0),
        rows_(limits.limitRows && limits.maxRows > 0 ? limits.maxRows : std::numeric_limits<std::size_t>::max()),
        ellipsis_(limits.limitUseEllipsis),
        justified_(limits.blockAlign) {}

  // False when the rows are used up.
  bool AddParagraph(std::u32string_view paragraph) {
    if (lines_.size() == rows_) {
      std::vector<GlyphRun>& last = lines_.back().glyphs;
      while (ellipsis_ && !last.empty() && IsBlankGlyph(last.back())) last.pop_back();
      return CutOff(paragraph_.find_last_not_of(U" \t") + 1);
    }
    lines_.emplace_back();
    paragraph_ = paragraph;
    fromRight_ = RunsFromRight(paragraph);
    lineStart_ = 0;
    const std::vector<GlyphRun> glyphs = shape_(paragraph, fromRight_);
    for (auto from = glyphs.begin(), to = from; from != glyphs.end(); from = to) {
      to = EndOfCluster(from, glyphs.end());
      const std::span cluster(from, to);
      if (!Crosses(cluster))
        lines_.back().Append(cluster);
      else if (lines_.size() < rows_)
        WrapAt(cluster);
      else
        return CutOff(from->cluster);
    }
    return true;
  }

  std::vector<LineRun> Finish() {
    std::ranges::for_each(lines_, OrderForDrawing);
    if (justified_ && width_ > 0) JustifyWrappedLines(lines_, width_);
    return std::move(lines_);
  }

 private:
  bool Crosses(std::span<const GlyphRun> cluster) const {
    const LineRun& line = lines_.back();
    if (width_ == 0 || line.glyphs.empty() || IsBlankGlyph(cluster.front())) return false;
    float pen = line.advance;
    return std::ranges::any_of(cluster, [&](const GlyphRun& glyph) {
      return width_ < std::exchange(pen, pen + glyph.advance) + glyph.inkRight;
    });
  }

  // The word that the cluster belongs to goes with it, unless that word is the whole line.
  void WrapAt(std::span<const GlyphRun> cluster) {
    LineRun& line = lines_.back();
    LineRun next;
    const auto blank = std::find_if(line.glyphs.rbegin(), line.glyphs.rend(), IsBlankGlyph);
    if (blank != line.glyphs.rend()) {
      next.Append({blank.base(), line.glyphs.end()});
      line.glyphs.erase(blank.base() - 1, line.glyphs.end());
      line.Remeasure();
    }
    line.wrapped = true;
    next.Append(cluster);
    lineStart_ = next.glyphs.front().cluster;
    lines_.push_back(std::move(next));
  }

  // The last line ends at that place in its paragraph.
  bool CutOff(std::size_t end) {
    const auto shape = [this](std::u32string_view text) { return shape_(text, fromRight_); };
    if (ellipsis_) lines_.back() = EndWithEllipsis(lines_.back(), paragraph_.substr(0, end), lineStart_, width_, shape);
    return false;
  }

  const ParagraphShaper& shape_;
  const float width_;  // 0: lines don't wrap
  const std::size_t rows_;
  const bool ellipsis_, justified_;
  std::vector<LineRun> lines_;
  std::u32string_view paragraph_;  // of the last line
  bool fromRight_ = false;         // that paragraph
  std::size_t lineStart_ = 0;      // in it
};

}  // namespace

std::vector<LineRun> BreakLines(std::string_view text, const TextLimits& limits, const ParagraphShaper& shape) {
  std::u32string codePoints = DecodeUtf8(text);
  if (codePoints.ends_with(U'\n')) codePoints.pop_back();
  std::erase(codePoints, U'\r');

  LineBreaker breaker(limits, shape);
  for (std::u32string_view rest = codePoints;;) {
    const std::size_t end = rest.find(U'\n');
    if (!breaker.AddParagraph(rest.substr(0, end)) || end == rest.npos) return breaker.Finish();
    rest.remove_prefix(end + 1);
  }
}

void JustifyWrappedLines(std::span<LineRun> lines, float width) {
  for (LineRun& line : lines) {
    const auto blanks = line.wrapped ? std::ranges::count_if(line.glyphs, IsBlankGlyph) : 0;
    if (blanks == 0) continue;
    const float widening = (width - line.width()) / static_cast<float>(blanks);
    for (GlyphRun& glyph : line.glyphs)
      if (IsBlankGlyph(glyph)) glyph.advance += widening;
    line.Remeasure();
    line.inkRight = line.inkLeft + width;
  }
}

}  // namespace zadaradud
