#include "Media/Matroska/Ebml.h"

#include <algorithm>
#include <bit>
#include <iterator>

namespace zadaradud::media::ebml {

bool IsOuterId(std::uint32_t id) {
  constexpr std::uint32_t kOuter[] = {kHeader,  kSegment, kSeekHead, kInfo,        kTracks,
                                      kCluster, kCues,    kChapters, kAttachments, kTags};
  return std::ranges::find(kOuter, id) != std::end(kOuter);
}

std::optional<Vint> ReadVint(ByteReader& reader, std::size_t maxLength) {
  Vint number;
  number.length = reader.remaining() > 0 ? std::countl_zero(reader.rest()[0]) + 1 : 1;
  if (number.length > maxLength) return std::nullopt;
  number.value = reader.number(number.length) & (number.marker() - 1);
  return reader.ok ? std::optional(number) : std::nullopt;
}

bool WalkChildren(Bytes payload, std::uint64_t offset, Error* error, const ChildHandler& handle) {
  const auto corrupt = [&](const char* message) { return Fail(error, ErrorKind::kCorrupt, message, offset); };
  for (ByteReader reader(payload); reader.remaining() > 0;) {
    const auto id = ReadVint(reader, 4);
    if (!id) return corrupt("an element id is invalid or cut short");
    const auto size = ReadVint(reader);
    if (!size) return corrupt("an element size is invalid or cut short");
    if (size->unknown()) return corrupt("an element of unknown size where only sized elements are allowed");
    if (size->value > reader.remaining()) return corrupt("an element extends past its parent");
    if (!handle(id->asId(), reader.take(size->value))) return false;
  }
  return true;
}

std::optional<std::uint64_t> Unsigned(Bytes payload) {
  return payload.size() <= 8 ? std::optional(BigEndian(payload)) : std::nullopt;
}

std::optional<double> Float(Bytes payload) {
  if (payload.size() == 4) return std::bit_cast<float>(static_cast<std::uint32_t>(BigEndian(payload)));
  if (payload.size() == 8 || payload.empty()) return std::bit_cast<double>(BigEndian(payload));
  return std::nullopt;
}

std::string Text(Bytes payload) { return {payload.begin(), std::ranges::find(payload, 0)}; }

}  // namespace zadaradud::media::ebml
