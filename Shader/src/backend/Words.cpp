#include "backend/Words.h"

#include <algorithm>

#include "source/Characters.h"

namespace xlat::backend {

void skip_blanks_and_comments(std::string_view text, std::size_t& at) {
  while (at < text.size()) {
    if (characters::is_ascii_space(text[at])) {
      ++at;
    } else if (text.substr(at, 2) == "//") {
      at = std::min(text.find('\n', at), text.size());
    } else if (text.substr(at, 2) == "/*") {
      const std::size_t end = text.find("*/", at + 2);
      at = end == text.npos ? text.size() : end + 2;
    } else {
      return;
    }
  }
}

std::vector<std::string_view> words_of(std::string_view text, std::string_view marks) {
  std::vector<std::string_view> words;
  std::size_t at = 0;
  while (skip_blanks_and_comments(text, at), at < text.size()) {
    const std::string_view rest = text.substr(at);
    const std::string_view word = characters::leading_word(rest);
    if (!word.empty())
      words.push_back(word);
    else if (marks.find(rest[0]) != marks.npos)
      words.push_back(rest.substr(0, 1));
    at += std::max<std::size_t>(word.size(), 1);
  }
  return words;
}

}  // namespace xlat::backend
