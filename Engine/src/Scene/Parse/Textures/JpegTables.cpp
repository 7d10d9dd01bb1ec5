#include "Scene/Parse/Textures/JpegTables.h"

#include <algorithm>
#include <cstddef>
#include <numeric>

namespace zadaradud {
namespace {

using Bytes = std::span<const std::uint8_t>;

// A table is a byte of kind and number, the count of codes for each length from 1 to 16 bits, and a byte per code. The
// last one may reach beyond its segment: the decoder reads it before it notices.
bool TablesFit(Bytes rest, std::size_t length) {
  constexpr std::size_t headBytes = 17, mostCodes = 256;
  for (std::size_t at = 0; at < length && at < rest.size();) {
    const Bytes counts = rest.subspan(at, std::min(headBytes, rest.size() - at)).subspan(1);
    const std::size_t codes = std::accumulate(counts.begin(), counts.end(), std::size_t{0});
    if (codes > mostCodes) return false;
    at += headBytes + codes;
  }
  return true;
}

}  // namespace

bool JpegTablesFit(Bytes bytes) {
  if (!MayBeJpeg(bytes)) return true;
  for (std::size_t at = 0;;) {
    // Segments may have padding between them, and scans have their picture behind them, until the next marker.
    at = std::find(bytes.begin() + at, bytes.end(), 0xFF) - bytes.begin();
    while (at < bytes.size() && bytes[at] == 0xFF) ++at;
    if (at + 3 > bytes.size()) return true;
    const std::uint8_t marker = bytes[at++];
    constexpr std::uint8_t start = 0xD8, end = 0xD9, tables = 0xC4;
    if (marker == end) return true;
    if (marker == start || marker == 0 || (marker >= 0xD0 && marker <= 0xD7)) continue;  // these have no segment

    const std::size_t length = bytes[at] << 8 | bytes[at + 1];
    if (length < 2) return true;
    if (marker == tables && !TablesFit(bytes.subspan(at + 2), length - 2)) return false;
    at = std::min(at + length, bytes.size());
  }
}

}  // namespace zadaradud
