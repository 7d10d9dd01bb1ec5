// The names of the macros that a token came out of. Such a macro is never expanded again for that token, so that
// macros which name themselves come to an end.
//
// A set is a number; all tokens of one expansion share one. Sets never change, and live as long as this store.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace xlat::dialect::expand {

class HideSets {
 public:
  using Set = std::uint32_t;
  using Name = std::uint32_t;
  static constexpr Set kEmpty = 0;

  bool contains(Set set, Name name) {
    for (; set != kEmpty; set = nodes_[set].rest) {
      ++work_;
      if (nodes_[set].name == name) return true;
    }
    return false;
  }

  Set extend(Set set, Name name) {
    nodes_.push_back({name, set});
    return static_cast<Set>(nodes_.size() - 1);
  }

  // Everything in either set. Neighbouring tokens mostly ask for the same two.
  Set merge(Set own, Set added) {
    if (own == kEmpty || own == added) return added;
    if (own == merged_own_ && added == merged_added_) return merged_;
    Set result = own;
    for (Set rest = added; rest != kEmpty && rest != own; rest = nodes_[rest].rest) {
      ++work_;
      const Name name = nodes_[rest].name;
      if (!contains(own, name)) result = extend(result, name);
    }
    merged_own_ = own;
    merged_added_ = added;
    return merged_ = result;
  }

  // How many names were looked at so far.
  std::size_t work() const { return work_; }

 private:
  struct Node {
    Name name;
    Set rest;
  };
  std::vector<Node> nodes_ = {{}};
  std::size_t work_ = 0;
  Set merged_own_ = kEmpty;
  Set merged_added_ = kEmpty;
  Set merged_ = kEmpty;
};

}  // namespace xlat::dialect::expand
