// Several frames in one block: a count, a table of sizes in one of three codings, then the frames.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "Media/ByteReader.h"

namespace zadaradud::media {

enum class Lacing : std::uint8_t { kNone, kXiph, kFixed, kEbml };

struct LaceTable {
  std::size_t bytes = 0;  // with the count
  std::vector<std::uint64_t> frameSizes;
};

// `start` is the beginning of the block's `dataBytes`, and holds at least the count. Answers what is wrong, or null.
const char* ReadLaceTable(Lacing lacing, Bytes start, std::uint64_t dataBytes, LaceTable& table);

}  // namespace zadaradud::media
