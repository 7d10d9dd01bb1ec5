// Hash tables by name that are searched with any text, without making a string of it.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>

namespace zadaradud {

struct StringHash {
  using is_transparent = void;
  std::size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
};

template <class T>
using StringMap = std::unordered_map<std::string, T, StringHash, std::equal_to<>>;
using StringSet = std::unordered_set<std::string, StringHash, std::equal_to<>>;

// What the table holds under the name, or null.
template <class Map>
auto* Find(Map& map, std::string_view name) {
  const auto it = map.find(name);
  return it == map.end() ? nullptr : &it->second;
}

template <class Table>
void Erase(Table& table, std::string_view name) {
  if (const auto it = table.find(name); it != table.end()) table.erase(it);
}

}  // namespace zadaradud
