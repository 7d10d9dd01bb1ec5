#include "Media/Codecs/Av1SequenceColour.h"

#include <optional>

#include "Media/Codecs/BitReader.h"

namespace zadaradud::media {
namespace {

std::uint64_t ReadLeb128(ByteReader& reader) {
  std::uint64_t value = 0;
  for (int shift = 0; shift < 35; shift += 7) {
    const std::uint8_t byte = reader.u8();
    value |= std::uint64_t{byte & 0x7Fu} << shift;
    if (byte < 0x80) return value;
  }
  reader.ok = false;
  return 0;
}

std::optional<Bytes> FindSequenceHeader(Bytes units) {
  for (ByteReader reader(units); reader.remaining() > 0;) {
    const std::uint8_t header = reader.u8();
    if (header & 4) reader.skip(1);
    const Bytes payload = reader.take(header & 2 ? ReadLeb128(reader) : reader.remaining());
    if (header & 0x80 || !reader.ok) break;
    if (header >> 3 == 1) return payload;
  }
  return std::nullopt;
}

void SkipTimingAndOperatingPoints(BitReader& in) {
  unsigned delayBits = 0;  // 0 without a decoder model
  if (in.flag()) {
    in.skip(64);
    if (in.flag()) in.golomb();
    if (in.flag()) {
      delayBits = in.bits(5) + 1;
      in.skip(32 + 5 + 5);
    }
  }
  const bool displayDelays = in.flag();
  for (unsigned points = in.bits(5) + 1; points > 0; --points) {
    in.skip(12);
    if (in.bits(5) > 7) in.skip(1);  // level, tier
    if (delayBits && in.flag()) in.skip(2 * delayBits + 1);
    if (displayDelays && in.flag()) in.skip(4);
  }
}

void SkipInterTools(BitReader& in) {
  in.skip(4);
  const bool orderHints = in.flag();
  if (orderHints) in.skip(2);
  const bool screenContent = in.flag() || in.flag();
  if (screenContent && !in.flag()) in.skip(1);
  if (orderHints) in.skip(3);
}

void SkipToColour(BitReader& in) {
  in.skip(1);
  const bool stillPicture = in.flag();
  if (stillPicture) {
    in.skip(5);
  } else {
    SkipTimingAndOperatingPoints(in);
  }
  const unsigned widthBits = in.bits(4) + 1;
  in.skip(widthBits + in.bits(4) + 1);
  if (!stillPicture && in.flag()) in.skip(7);  // frame ids
  in.skip(3);
  if (!stillPicture) SkipInterTools(in);
  in.skip(3);
}

}  // namespace

bool ReadAv1SequenceColour(Bytes units, Av1SequenceColour* out) {
  const auto header = FindSequenceHeader(units);
  if (!header) return false;
  BitReader in(*header);
  Av1SequenceColour colour;
  colour.seqProfile = in.bits(3);
  SkipToColour(in);
  if (in.flag()) colour.bitDepth = colour.seqProfile == 2 && in.flag() ? 12 : 10;
  colour.monochrome = colour.seqProfile != 1 && in.flag();
  colour.descriptionPresent = in.flag();
  if (colour.descriptionPresent) {
    colour.primaries = in.bits(8);
    colour.transfer = in.bits(8);
    colour.matrix = in.bits(8);
  }
  const bool srgb = !colour.monochrome && colour.primaries == 1 && colour.transfer == 13 && colour.matrix == 0;
  colour.fullRange = srgb || in.flag();
  if (in.overrun()) return false;
  *out = colour;
  return true;
}

}  // namespace zadaradud::media
