// Rules most names out of a set before they are hashed or compared: by their first character and their length.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace xlat {

class NameFilter {
 public:
  constexpr void add(std::string_view name) { lengths_[row(name)] |= bit(name); }

  // True for every name that was added, and for a few others.
  constexpr bool may_hold(std::string_view name) const { return (lengths_[row(name)] & bit(name)) != 0; }

 private:
  static constexpr std::size_t row(std::string_view name) { return name.empty() ? 0 : name.front() & 63; }
  static constexpr std::uint32_t bit(std::string_view name) { return 1u << (name.size() & 31); }

  std::array<std::uint32_t, 64> lengths_{};
};

}  // namespace xlat
