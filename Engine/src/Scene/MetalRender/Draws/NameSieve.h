#pragma once

#include <bitset>
#include <cstddef>
#include <string_view>

namespace zadaradud::metal {

// Tells of most names that are not among a few, without reading them. Each draw is asked for some 120 built-in
// uniforms, and has a handful.
class NameSieve {
 public:
  void add(std::string_view name) { marks_.set(MarkOf(name)); }
  bool mayHold(std::string_view name) const { return marks_[MarkOf(name)]; }

 private:
  static constexpr std::size_t kMarks = 2048;
  static std::size_t MarkOf(std::string_view name) {
    return name.empty() ? 0 : (name.size() * 32 + static_cast<unsigned char>(name.back()) % 32) % kMarks;
  }

  std::bitset<kMarks> marks_;
};

}  // namespace zadaradud::metal
