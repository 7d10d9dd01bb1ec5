#include "backend/Directives.h"

#include <algorithm>
#include <optional>

namespace xlat::backend {
namespace {

// The text without continued lines and comments.
class Reader {
 public:
  explicit Reader(std::string_view text) : text_(text) {}

  std::optional<char> next() {
    skip_continuation();
    if (at_ == text_.size()) return std::nullopt;
    const char c = text_[at_++];
    if (c != '/') return c == '\r' ? '\n' : c;
    const std::size_t after_slash = at_;
    skip_continuation();
    if (take('*')) {
      for (char last = 0; at_ < text_.size(); skip_continuation()) {
        const char inside = text_[at_++];
        if (last == '*' && inside == '/') break;
        last = inside;
      }
      return ' ';
    }
    if (take('/')) {
      while (skip_continuation(), at_ < text_.size() && text_[at_] != '\n' && text_[at_] != '\r') ++at_;
      return ' ';
    }
    at_ = after_slash;
    return c;
  }

 private:
  bool take(char c) {
    if (at_ == text_.size() || text_[at_] != c) return false;
    ++at_;
    return true;
  }

  void skip_continuation() {
    while (at_ + 1 < text_.size() && text_[at_] == '\\' && (text_[at_ + 1] == '\n' || text_[at_ + 1] == '\r'))
      at_ += text_.substr(at_ + 1).starts_with("\r\n") ? 3 : 2;
  }

  std::string_view text_;
  std::size_t at_ = 0;
};

Directive split(std::string_view line) {
  const auto is_blank = [](char c) { return c == ' ' || c == '\t' || c == '\v' || c == '\f'; };
  std::string words;
  for (const char c : line) {
    if (!is_blank(c))
      words += c;
    else if (!words.empty() && words.back() != ' ')
      words += ' ';
  }
  if (words.ends_with(' ')) words.pop_back();
  const std::size_t end = std::min(words.find(' '), words.size());
  return {words.substr(0, end), words.substr(std::min(end + 1, words.size()))};
}

}  // namespace

std::vector<Directive> directives_of(std::string_view text) {
  std::vector<Directive> directives;
  Reader reader(text);
  std::string line;
  const auto end_line = [&] {
    const std::size_t first = line.find_first_not_of(" \t\v\f");
    if (first != line.npos && line[first] == '#') directives.push_back(split(std::string_view(line).substr(first + 1)));
    line.clear();
  };
  while (const auto c = reader.next()) {
    if (*c == '\n')
      end_line();
    else
      line += *c;
  }
  end_line();
  return directives;
}

}  // namespace xlat::backend
