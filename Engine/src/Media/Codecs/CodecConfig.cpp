#include "Media/Codecs/CodecConfig.h"

#include <algorithm>
#include <optional>

#include "Media/Codecs/ParameterSets.h"

namespace zadaradud::media {
namespace {

constexpr std::size_t kAvcFixedBytes = 6, kHevcFixedBytes = 23, kAv1FixedBytes = 4, kVpxFixedBytes = 12;

void TakeUnits(ByteReader& reader, unsigned count, std::vector<Bytes>& units) {
  while (count-- && reader.ok) {
    const Bytes unit = reader.take(reader.u16());
    if (!unit.empty()) units.push_back(unit);
  }
}

// Answers what follows the two lists of an 'avcC' record; nothing when they do not fit.
std::optional<Bytes> TakeAvcParameterSets(Bytes record, std::vector<Bytes>& sets) {
  ByteReader reader(record);
  reader.skip(kAvcFixedBytes - 1);
  TakeUnits(reader, reader.u8() & 31, sets);
  TakeUnits(reader, reader.u8(), sets);
  return reader.ok ? std::optional(reader.rest()) : std::nullopt;
}

std::optional<Bytes> AvcTail(Bytes record) {
  std::vector<Bytes> sets;
  return TakeAvcParameterSets(record, sets);
}

bool StatesChromaAndDepth(Bytes record, Bytes tail) { return IsHighAvcProfile(record[1]) && tail.size() >= 3; }

bool SummarizeAvc(Bytes record, std::uint8_t* bitDepth) {
  const auto tail = AvcTail(record);
  if (!tail) return false;
  const std::uint8_t profile = record[1];
  if (StatesChromaAndDepth(record, *tail)) {
    *bitDepth = 8 + ((*tail)[1] & 7);
  } else if (profile == 66 || profile == 77 || profile == 88 || profile == 100) {
    *bitDepth = 8;
  }
  return true;
}

ChromaSubsampling OfFormatIndex(std::uint8_t byte) {
  using enum ChromaSubsampling;
  constexpr ChromaSubsampling kByIndex[] = {k400, k420, k422, k444};
  return kByIndex[byte & 3];
}

ChromaSubsampling OfHalvedAxes(bool x, bool y) {
  using enum ChromaSubsampling;
  if (x) return y ? k420 : k422;
  return y ? kUnknown : k444;
}

}  // namespace

bool SummarizeCodecConfig(std::uint32_t type, Bytes record, std::uint8_t* bitDepth, ColourDescription* colour) {
  switch (type) {
    case FourCC("av1C"):
      if (record.size() < kAv1FixedBytes || record[0] != 0x81) return false;
      *bitDepth = !(record[2] & 0x40) ? 8 : record[2] & 0x20 ? 12 : 10;
      return true;
    case FourCC("hvcC"):
      if (record.size() < kHevcFixedBytes) return false;
      *bitDepth = 8 + (record[17] & 7);
      return true;
    case FourCC("vpcC"):
      if (record.empty()) return false;
      if (record[0] != 1) return true;
      if (record.size() < kVpxFixedBytes) return false;
      *bitDepth = record[6] >> 4;
      *colour = {ColourDescription::kVpcC, record[7], record[8], record[9], (record[6] & 1) != 0};
      return true;
    case FourCC("avcC"):
      return SummarizeAvc(record, bitDepth);
    default:
      return true;
  }
}

ChromaSubsampling ChromaSubsamplingOf(const VideoStreamInfo& info, const Vp9FrameHeader* vp9Header) {
  using enum ChromaSubsampling;
  const Bytes record = info.config;
  const auto is = [&](std::uint32_t type, std::size_t bytes) {
    return info.configType == type && record.size() >= bytes;
  };
  if (is(FourCC("av1C"), kAv1FixedBytes)) return record[2] & 0x10 ? k400 : OfHalvedAxes(record[2] & 8, record[2] & 4);
  if (is(FourCC("hvcC"), kHevcFixedBytes)) return OfFormatIndex(record[16]);
  if (is(FourCC("avcC"), kAvcFixedBytes)) {
    const auto tail = AvcTail(record);
    if (!tail) return kUnknown;
    return StatesChromaAndDepth(record, *tail) ? OfFormatIndex(tail->front()) : k420;
  }
  if (is(FourCC("vpcC"), kVpxFixedBytes) && record[0] == 1) {
    const int index = record[6] >> 1 & 7;
    return index > 3 ? kUnknown : OfFormatIndex(std::max(index, 1));
  }
  if (vp9Header && vp9Header->colourConfigRead) return OfHalvedAxes(vp9Header->subsamplingX, vp9Header->subsamplingY);
  return kUnknown;
}

std::vector<Bytes> ParameterSetsOf(std::uint32_t type, Bytes record) {
  std::vector<Bytes> sets;
  if (type == FourCC("avcC")) TakeAvcParameterSets(record, sets);
  if (type == FourCC("hvcC")) {
    ByteReader reader(record);
    reader.skip(kHevcFixedBytes - 1);
    for (unsigned arrays = reader.u8(); arrays > 0; --arrays) {
      reader.skip(1);
      TakeUnits(reader, reader.u16(), sets);
    }
  }
  return sets;
}

std::size_t NalLengthSizeOf(std::uint32_t type, Bytes record) {
  if (type == FourCC("avcC") && record.size() > 4) return (record[4] & 3) + 1;
  if (type == FourCC("hvcC") && record.size() >= kHevcFixedBytes) return (record[21] & 3) + 1;
  return 0;
}

}  // namespace zadaradud::media
