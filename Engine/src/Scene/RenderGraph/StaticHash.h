#pragma once

#include <cstdint>
#include <cstring>

// A fast hash for values that are compared from frame to frame. Its results depend on nothing but the input.
namespace zadaradud::render {

constexpr std::uint64_t StaticHashMix(std::uint64_t a, std::uint64_t b) {
  std::uint64_t x = a ^ b;
  x ^= x >> 30;
  x *= 0xbf58476d1ce4e5b9;
  x ^= x >> 27;
  x *= 0x94d049bb133111eb;
  x ^= x >> 31;
  return x;
}

inline std::uint64_t StaticHashBytes(std::uint64_t seed, const void* data, std::size_t size) {
  const auto* bytes = static_cast<const unsigned char*>(data);
  std::uint64_t hash = seed;
  std::uint64_t word = 0;
  std::size_t left = size;
  for (; left >= sizeof word; left -= sizeof word, bytes += sizeof word) {
    std::memcpy(&word, bytes, sizeof word);
    hash = StaticHashMix(hash, word);
  }
  if (left > 0) {
    word = 0;
    std::memcpy(&word, bytes, left);
    hash = StaticHashMix(hash, word);
  }
  return StaticHashMix(hash, size);
}

}  // namespace zadaradud::render
