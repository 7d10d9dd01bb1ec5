// Numbers in text, always written with a point and without grouping, whatever locale the process has set.
#pragma once

#include <charconv>
#include <concepts>
#include <optional>
#include <string>
#include <string_view>

namespace dispatch {

template <class T>
concept Number = std::integral<T> || std::floating_point<T>;

// The number that `text` begins with, after blanks and an optional sign. `text` then starts behind it.
// Nothing is taken when there is no number or when it does not fit into T.
template <Number T = double>
std::optional<T> takeNumber(std::string_view& text) {
  std::string_view rest = text;
  while (!rest.empty() && (rest.front() == ' ' || (rest.front() >= '\t' && rest.front() <= '\r')))
    rest.remove_prefix(1);
  if (rest.size() > 1 && rest[0] == '+' && rest[1] != '-') rest.remove_prefix(1);
  T value{};
  const auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), value);
  if (error != std::errc{}) return std::nullopt;
  text = rest.substr(end - rest.data());
  return value;
}

// The number that `text` is; blanks may stand before it, nothing after it.
template <Number T = double>
std::optional<T> readNumber(std::string_view text) {
  const std::optional<T> value = takeNumber<T>(text);
  return text.empty() ? value : std::nullopt;
}

// The shortest text that reads back as the same number.
template <Number T>
std::string writeNumber(T value) {
  char text[64];
  return {text, std::to_chars(text, text + sizeof text, value).ptr};
}

// As printf writes it with "%.<precision>g".
std::string writeNumber(double value, int precision);

// As printf writes it with "%.<decimals>f".
std::string writeFixed(double value, int decimals);

}  // namespace dispatch
