// A cursor over bytes in memory. A read past the end clears `ok` and yields nothing, as does every read after it, so
// that a run of reads needs one check at its end.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace zadaradud::media {

using Bytes = std::span<const std::uint8_t>;

// Of up to eight bytes; none read as 0.
constexpr std::uint64_t BigEndian(Bytes bytes) {
  std::uint64_t value = 0;
  for (const std::uint8_t byte : bytes) value = value << 8 | byte;
  return value;
}

struct ByteReader {
  ByteReader() = default;
  explicit ByteReader(Bytes bytes) : data(bytes.data()), size(bytes.size()) {}

  std::size_t remaining() const { return size - pos; }
  Bytes rest() const { return {data + pos, remaining()}; }

  Bytes take(std::uint64_t count) {
    ok = ok && count <= remaining();
    if (!ok) return {};
    pos += count;
    return {data + pos - count, count};
  }
  void skip(std::uint64_t count) { take(count); }

  std::uint64_t number(std::size_t bytes) { return BigEndian(take(bytes)); }
  std::uint8_t u8() { return static_cast<std::uint8_t>(number(1)); }
  std::uint16_t u16() { return static_cast<std::uint16_t>(number(2)); }
  std::uint32_t u32() { return static_cast<std::uint32_t>(number(4)); }
  std::uint64_t u64() { return number(8); }

  const std::uint8_t* data = nullptr;
  std::size_t size = 0, pos = 0;
  bool ok = true;
};

}  // namespace zadaradud::media
