#include "preprocess/LineReader.h"

#include <algorithm>

#include "source/Characters.h"

namespace xlat::preprocess {
namespace {

constexpr std::string_view kByteOrderMark = "\uFEFF";

}  // namespace

bool ends_in_backslash(std::string_view line) { return characters::trim_end(line).ends_with('\\'); }

LineReader::LineReader(std::string_view text)
    : text_(text), at_(text.starts_with(kByteOrderMark) ? kByteOrderMark.size() : 0) {}

std::optional<Line> LineReader::next() {
  std::optional<Line> line = next_text();
  if (!line) return line;
  const std::size_t first = std::ranges::find_if_not(line->text, characters::is_ascii_space) - line->text.begin();
  line->is_directive =
      first < line->text.size() && line->text[first] == '#' && line->place.start + first >= comment_end_;
  if (!line->is_directive) read_comments(line->place);
  return line;
}

std::optional<Line> LineReader::next_text() {
  if (at_ >= text_.size()) return std::nullopt;
  const std::size_t start = at_;
  const std::size_t feed = text_.find('\n', start);
  at_ = feed == text_.npos ? text_.size() : feed + 1;
  std::size_t end = std::min(feed, text_.size());
  if (feed != text_.npos && end > start && text_[end - 1] == '\r') --end;
  return Line{text_.substr(start, end - start), {++line_, start, end}};
}

// Finds the block comments that begin in a line of code. One that never closes is none, for the lexer as well.
void LineReader::read_comments(const Place& line) {
  const std::string_view read = text_.substr(0, line.end);
  for (std::size_t at = std::max(line.start, comment_end_); (at = read.find('/', at)) != read.npos; ++at) {
    if (read.substr(at, 2) == "//") return;
    if (read.substr(at, 2) != "/*" || no_comment_end_) continue;
    const std::size_t close = text_.find("*/", at + 2);
    no_comment_end_ = close == text_.npos;
    if (no_comment_end_) return;
    comment_end_ = close + 2;
    at = comment_end_ - 1;
  }
}

void LineReader::join_continuations(Line& directive, std::string& joined) {
  if (!ends_in_backslash(directive.text)) return;
  joined = characters::trim_end(directive.text);
  for (bool continues = true; continues;) {
    const std::optional<Line> line = next_text();
    if (!line) break;
    const std::string_view trimmed = characters::trim_end(line->text);
    if (!trimmed.empty()) continues = trimmed.ends_with('\\');
    joined.append("\n").append(continues ? trimmed : line->text);
    directive.place.end = line->place.end;
  }
  directive.text = joined;
}

}  // namespace xlat::preprocess
