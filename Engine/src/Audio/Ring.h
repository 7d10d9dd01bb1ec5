#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <span>

namespace zadaradud::sound {

// Carries values from one thread to one other, without a lock. Places count all values that ever went in.
template <class T, std::size_t Capacity>
class Ring {
 public:
  std::uint64_t written() const { return written_; }
  std::uint64_t read() const { return read_; }
  std::size_t size() const {
    const std::uint64_t first = read_;
    return written_ - first;
  }

  // The writer's. Answers how many found room.
  std::size_t write(std::span<const T> values) {
    const std::size_t count = std::min(values.size(), Capacity - size());
    const std::size_t at = written_ % Capacity, beforeTurn = std::min(count, Capacity - at);
    std::copy_n(values.begin(), beforeTurn, values_.begin() + at);
    std::copy_n(values.begin() + beforeTurn, count - beforeTurn, values_.begin());
    written_ += count;
    return count;
  }

  // The reader's: the oldest values, as far as they lie in a row.
  std::span<const T> front() const {
    const std::size_t at = read_ % Capacity;
    return {values_.data() + at, std::min(size(), Capacity - at)};
  }
  void dropUpTo(std::uint64_t place) { read_ = std::max<std::uint64_t>(read_, place); }

 private:
  std::array<T, Capacity> values_;
  std::atomic<std::uint64_t> written_ = 0, read_ = 0;
};

}  // namespace zadaradud::sound
