#pragma once

#include <cstdint>
#include <span>

namespace zadaradud {

// By its first two bytes, as the decoder sees it: fill bytes may stand before the first marker too.
inline bool MayBeJpeg(std::span<const std::uint8_t> bytes) {
  return bytes.size() >= 2 && bytes[0] == 0xFF && (bytes[1] == 0xD8 || bytes[1] == 0xFF);
}

// Whether each Huffman table of a JPEG, as its segments declare it, has at most the 256 codes that there can be. The
// decoder takes that on trust, and reads and writes beyond its own tables otherwise. True for other files.
bool JpegTablesFit(std::span<const std::uint8_t> bytes);

}  // namespace zadaradud
