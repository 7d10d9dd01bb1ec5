// A table of names that is known when the program is built. `Row` has a `name`, which is never empty.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

namespace xlat {

template <class Row, std::size_t N>
class NameTable {
 public:
  explicit constexpr NameTable(const std::array<Row, N>& rows) : rows_(rows) {
    for (std::size_t row = 0; row < N; ++row) {
      std::uint8_t slot = first_slot(rows[row].name);
      while (slots_[slot] != 0) ++slot;
      slots_[slot] = static_cast<std::uint8_t>(row + 1);
    }
  }

  // Null when no row has this name.
  const Row* find(std::string_view name) const {
    if (name.empty()) return nullptr;
    for (std::uint8_t slot = first_slot(name); slots_[slot] != 0; ++slot)
      if (const Row& row = rows_[slots_[slot] - 1]; row.name == name) return &row;
    return nullptr;
  }

 private:
  // Most names that are looked up are in no table, and end at an empty slot without having been read.
  static_assert(N <= 80);

  static constexpr std::uint8_t first_slot(std::string_view name) {
    return static_cast<std::uint8_t>(name.front() * 37 + name.back() * 11 + name.size() * 67);
  }

  std::array<Row, N> rows_;
  std::array<std::uint8_t, 256> slots_{};  // a row counted from 1, or 0
};

}  // namespace xlat
