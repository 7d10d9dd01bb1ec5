#include "base/Text.h"

#include <algorithm>

namespace xlat::text {

std::size_t character_size(std::string_view text, std::size_t offset) {
  const auto lead = static_cast<unsigned char>(text[offset]);
  const std::size_t size = lead >= 0xF0 && lead < 0xF8   ? 4
                           : lead >= 0xE0 && lead < 0xF0 ? 3
                           : lead >= 0xC2 && lead < 0xE0 ? 2
                                                         : 1;
  if (size > text.size() - offset) return 1;
  for (std::size_t i = 1; i < size; ++i)
    if ((static_cast<unsigned char>(text[offset + i]) & 0xC0) != 0x80) return 1;
  return size;
}

std::size_t character_count(std::string_view text) {
  std::size_t count = 0;
  for (std::size_t at = 0; at < text.size(); at += character_size(text, at)) ++count;
  return count;
}

std::string_view first_characters(std::string_view text, std::size_t count) {
  std::size_t at = 0;
  while (count-- > 0 && at < text.size()) at += character_size(text, at);
  return text.substr(0, at);
}

std::string sanitize(std::string_view text) {
  std::string result;
  result.reserve(text.size());
  for (std::size_t at = 0; at < text.size();) {
    const std::size_t size = character_size(text, at);
    const auto first = static_cast<unsigned char>(text[at]);
    if (first == '\t')
      result += ' ';
    else if ((first < 32 && first != '\n') || first == 127)
      result += '?';
    else if (size == 2 && first == 0xC2 && static_cast<unsigned char>(text[at + 1]) < 0xA0)
      result += '?';
    else
      result += text.substr(at, size);
    at += size;
  }
  return result;
}

std::string quote(std::string_view text) {
  const std::string_view shown = first_characters(text, 120);
  std::string result = sanitize(shown);
  if (shown.size() < text.size()) result += "...";
  std::ranges::replace(result, '\n', ' ');
  return '`' + result + '`';
}

}  // namespace xlat::text
