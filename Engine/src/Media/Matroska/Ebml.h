// The encoding below Matroska: nested elements, each an id, a size and a payload.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "Media/ByteReader.h"
#include "Media/Error.h"

namespace zadaradud::media::ebml {

// Ids keep the bit that marks their length. These are the elements of the two outermost levels.
enum : std::uint32_t {
  kHeader = 0x1A45DFA3,
  kSegment = 0x18538067,
  kSeekHead = 0x114D9B74,
  kInfo = 0x1549A966,
  kTracks = 0x1654AE6B,
  kCluster = 0x1F43B675,
  kCues = 0x1C53BB6B,
  kChapters = 0x1043A770,
  kAttachments = 0x1941A469,
  kTags = 0x1254C367,
};

bool IsOuterId(std::uint32_t id);

// A number whose leading zero bits tell its length.
struct Vint {
  std::uint64_t value = 0;  // without the marker
  std::size_t length = 0;

  std::uint64_t marker() const { return std::uint64_t{1} << 7 * length; }
  std::uint32_t asId() const { return static_cast<std::uint32_t>(value | marker()); }
  bool unknown() const { return value == marker() - 1; }
  std::int64_t asSigned() const { return static_cast<std::int64_t>(value - (marker() / 2 - 1)); }
};

// Nothing for a number longer than allowed, and nothing with `reader.ok` cleared when the bytes run out.
std::optional<Vint> ReadVint(ByteReader& reader, std::size_t maxLength = 8);

// Hands each child of an element in memory to `handle`, which answers false to fail. Errors carry `offset`.
using ChildHandler = std::function<bool(std::uint32_t id, Bytes payload)>;
bool WalkChildren(Bytes payload, std::uint64_t offset, Error* error, const ChildHandler& handle);

// Nothing for a payload of a length that no such value has.
std::optional<std::uint64_t> Unsigned(Bytes payload);
std::optional<double> Float(Bytes payload);
std::string Text(Bytes payload);

}  // namespace zadaradud::media::ebml
