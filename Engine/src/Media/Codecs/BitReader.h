// Reads bits, the most significant first. Past the end it yields zeros and remembers that it has overrun.
#pragma once

#include <cstddef>
#include <cstdint>

#include "Media/ByteReader.h"

namespace zadaradud::media {

class BitReader {
 public:
  explicit BitReader(Bytes bytes) : bytes_(bytes) {}

  bool overrun() const { return position_ > bytes_.size() * 8; }
  void skip(std::size_t count) { position_ += count; }

  bool flag() {
    const std::size_t at = position_++;
    return at < bytes_.size() * 8 && (bytes_[at / 8] >> (7 - at % 8) & 1);
  }

  // Up to 32.
  std::uint32_t bits(unsigned count) {
    std::uint32_t value = 0;
    while (count--) value = value << 1 | flag();
    return value;
  }

  // The exponential Golomb code of all three codecs that have one. 32 leading zeros give the largest value.
  std::uint32_t golomb() {
    unsigned zeros = 0;
    while (!flag() && !overrun()) ++zeros;
    return zeros >= 32 ? UINT32_MAX : bits(zeros) + ((1u << zeros) - 1);
  }

  std::int64_t signedGolomb() {
    const std::int64_t code = golomb();
    return code % 2 ? (code + 1) / 2 : -code / 2;
  }

 private:
  Bytes bytes_;
  std::size_t position_ = 0;
};

}  // namespace zadaradud::media
