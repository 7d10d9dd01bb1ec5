#pragma once

#include <cstdint>
#include <span>

namespace zadaradud {

// Whether each Huffman table of a JPEG, as its segments declare it, has at most the 256 codes that there can be. The
// decoder takes that on trust, and reads and writes beyond its own tables otherwise. True for other files.
bool JpegTablesFit(std::span<const std::uint8_t> bytes);

}  // namespace zadaradud
