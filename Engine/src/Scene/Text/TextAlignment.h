// Where a text lies from its layer's origin, and the words that scenes have for it. Case matters.
#pragma once

#include <cstdint>
#include <string_view>

namespace zadaradud {

enum class TextHorizontalAlign : std::int32_t { Left = 0, Center = 1, Right = 2 };
enum class TextVerticalAlign : std::int32_t { Bottom = 0, Center = 1, Top = 2 };

constexpr TextHorizontalAlign ParseTextHorizontalAlign(std::string_view word) {
  using enum TextHorizontalAlign;
  return word == "right" ? Right : word == "center" ? Center : Left;
}

constexpr TextVerticalAlign ParseTextVerticalAlign(std::string_view word) {
  using enum TextVerticalAlign;
  return word == "bottom" ? Bottom : word == "top" ? Top : Center;
}

constexpr const char* TextHorizontalAlignWord(TextHorizontalAlign align) {
  using enum TextHorizontalAlign;
  return align == Right ? "right" : align == Center ? "center" : "left";
}

constexpr const char* TextVerticalAlignWord(TextVerticalAlign align) {
  using enum TextVerticalAlign;
  return align == Top ? "top" : align == Center ? "center" : "bottom";
}

}  // namespace zadaradud
