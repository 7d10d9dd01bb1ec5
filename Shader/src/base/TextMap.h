// A hash map from names that is searched with views, without making a string. Never write its order into an output.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>

namespace xlat {

struct TextHash {
  using is_transparent = void;
  std::size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
};

template <class Value>
using TextMap = std::unordered_map<std::string, Value, TextHash, std::equal_to<>>;

}  // namespace xlat
