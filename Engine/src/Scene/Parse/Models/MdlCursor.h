// Reads the blocks of a model file in order. The first read past the end makes it fail: from then on it stays where it
// is, and everything reads as zero or empty, so that a reader may check once after several values.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <type_traits>
#include <vector>

#include "Utils/Linalg.h"

namespace zadaradud {

class MdlCursor {
 public:
  // Positions are counted from the start of the file, also where the cursor may not read all of it.
  MdlCursor(std::span<const std::byte> file, std::size_t position, std::size_t end)
      : file_(file), position_(position), end_(end) {}

  bool ok() const { return ok_; }
  std::size_t position() const { return position_; }
  std::size_t left() const { return ok_ && position_ < end_ ? end_ - position_ : 0; }
  bool Fits(std::uint64_t count, std::size_t bytesEach) const { return count <= left() / bytesEach; }
  bool Fail() { return ok_ = false; }

  // Null when they aren't all there.
  const std::byte* Take(std::size_t count) {
    if (!ok_ || count > left()) {
      Fail();
      return nullptr;
    }
    position_ += count;
    return file_.data() + position_ - count;
  }
  bool Skip(std::size_t count) { return Take(count) != nullptr; }

  // Little-endian, as files and supported machines have them.
  template <typename T>
  T Read() {
    static_assert(std::is_trivially_copyable_v<T> && std::endian::native == std::endian::little);
    T value{};
    if (const std::byte* const bytes = Take(sizeof value)) std::memcpy(&value, bytes, sizeof value);
    return value;
  }
  template <typename T>
  bool Read(std::vector<T>& values, std::uint64_t count) {
    static_assert(std::is_trivially_copyable_v<T>);
    if (!ok_ || !Fits(count, sizeof(T))) return Fail();
    values.resize(count);
    if (count != 0) std::memcpy(values.data(), Take(count * sizeof(T)), count * sizeof(T));
    return true;
  }

  // Up to the next 0, which is taken as well.
  std::string Text();
  // Only the upper three rows count. False when one of their values is no finite number.
  bool ReadMatrix(Matrix4f& matrix);

 private:
  const std::span<const std::byte> file_;
  std::size_t position_;
  const std::size_t end_;
  bool ok_ = true;
};

}  // namespace zadaradud
