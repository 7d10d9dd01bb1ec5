// Which characters make up names, numbers and white space in shader lines.
#pragma once

#include <string_view>

namespace xlat::characters {

constexpr bool is_digit(char c) { return c >= '0' && c <= '9'; }
constexpr bool is_letter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
constexpr bool begins_name(char c) { return is_letter(c) || c == '_'; }
constexpr bool continues_name(char c) { return begins_name(c) || is_digit(c); }
constexpr bool is_blank(char c) { return c == ' ' || c == '\t'; }
constexpr bool is_ascii_space(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

// The longest run of letters, digits and underscores that the text begins with.
constexpr std::string_view leading_word(std::string_view text) {
  std::size_t size = 0;
  while (size < text.size() && continues_name(text[size])) ++size;
  return text.substr(0, size);
}

// Whether the text is one name and nothing else.
constexpr bool is_name(std::string_view text) {
  return !text.empty() && begins_name(text.front()) && leading_word(text).size() == text.size();
}

constexpr std::string_view without_leading_blanks(std::string_view text) {
  while (!text.empty() && is_blank(text.front())) text.remove_prefix(1);
  return text;
}

// White space in the Unicode sense.
std::string_view trim_start(std::string_view text);
std::string_view trim_end(std::string_view text);
inline std::string_view trim(std::string_view text) { return trim_end(trim_start(text)); }

}  // namespace xlat::characters
