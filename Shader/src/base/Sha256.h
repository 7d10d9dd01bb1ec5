// SHA-256, which names translated programs by everything that went into them.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace xlat::sha256 {

class Sha256 {
 public:
  void update(std::string_view bytes);
  std::array<std::uint8_t, 32> finalize();  // nothing may follow it

 private:
  std::array<std::uint32_t, 8> state_ = {0x6a09e667, 0xbb67ae85, 0x3c6ef372, 0xa54ff53a,
                                         0x510e527f, 0x9b05688c, 0x1f83d9ab, 0x5be0cd19};
  std::array<char, 64> block_{};
  std::size_t filled_ = 0;
  std::uint64_t total_ = 0;
};

std::string to_hex(std::span<const std::uint8_t> bytes);

}  // namespace xlat::sha256
