// A hash of plain values, the same in every process: what archives know pipelines by.
#pragma once
#include <cstddef>
#include <cstdint>
#include <span>
#include <type_traits>

namespace gpu {

class ContentHash {
 public:
  void add(std::span<const std::byte> bytes) {
    for (const std::byte each : bytes) value_ = (value_ ^ uint64_t(each)) * 0x100000001b3;
  }
  template <class Number>
  requires std::is_arithmetic_v<Number> || std::is_enum_v<Number>
  void add(Number number) { add(std::as_bytes(std::span(&number, 1))); }
  uint64_t value() const { return value_; }

 private:
  uint64_t value_ = 0xcbf29ce484222325;
};

}  // namespace gpu
