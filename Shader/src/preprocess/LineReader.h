// Reads a shader file line by line, and tells directives from code.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

namespace xlat::preprocess {

// Where a line or a directive stands in its file.
struct Place {
  std::size_t line = 0;   // from 1
  std::size_t start = 0;  // bytes of the file
  std::size_t end = 0;
};

struct Line {
  std::string_view text;  // without its line end
  Place place;
  bool is_directive = false;
};

// Used by one thread; the text must outlive it.
class LineReader {
 public:
  // Windows editors may put a mark before the first line, which is no part of it.
  explicit LineReader(std::string_view text);

  std::optional<Line> next();

  // A directive, which `next` has just given, together with the lines that its backslashes continue it over. Blanks
  // between a backslash and its line end are dropped, so that the lexer sees the same continuation. The line then
  // views `joined`.
  void join_continuations(Line& directive, std::string& joined);

 private:
  std::optional<Line> next_text();
  void read_comments(const Place& line);

  std::string_view text_;
  std::size_t at_ = 0;
  std::size_t line_ = 0;
  std::size_t comment_end_ = 0;  // of the last block comment that began so far
  bool no_comment_end_ = false;  // no other one closes
};

// White space behind the backslash does not count.
bool ends_in_backslash(std::string_view line);

}  // namespace xlat::preprocess
