#include "Media/Codecs/ParameterSets.h"

#include <algorithm>
#include <iterator>
#include <vector>

#include "Media/Codecs/BitReader.h"

namespace zadaradud::media {
namespace {

// Encoders put a 3 behind two zero bytes, so that no start code can arise.
std::vector<std::uint8_t> Unescaped(Bytes unit) {
  std::vector<std::uint8_t> bytes;
  int zeros = 0;
  for (const std::uint8_t byte : unit) {
    if (zeros < 2 || byte != 3) bytes.push_back(byte);
    zeros = byte == 0 ? zeros + 1 : 0;
  }
  return bytes;
}

void SkipGolombs(BitReader& in, std::uint64_t count) {
  while (count-- && !in.overrun()) in.golomb();
}

// The usability information begins alike in both codecs.
bool ReadFullRange(BitReader& in) {
  if (!in.flag()) return false;
  constexpr unsigned kExplicitAspect = 255;
  if (in.flag() && in.bits(8) == kExplicitAspect) in.skip(32);
  if (in.flag()) in.skip(1);  // overscan
  if (!in.flag()) return false;
  in.skip(3);  // video format
  return in.flag();
}

void SkipAvcScalingLists(BitReader& in, int lists) {
  for (int list = 0; list < lists; ++list) {
    if (!in.flag()) continue;
    std::int64_t scale = 8;
    for (int entry = 0; entry < (list < 6 ? 16 : 64) && scale != 0; ++entry) scale = (scale + in.signedGolomb()) & 255;
  }
}

void SkipAvcPictureOrder(BitReader& in) {
  const std::uint32_t type = in.golomb();
  if (type == 0) in.golomb();
  if (type != 1) return;
  in.skip(1);
  SkipGolombs(in, 2);
  SkipGolombs(in, in.golomb());
}

void SkipHevcProfiles(BitReader& in, unsigned subLayers) {
  constexpr std::size_t kProfileBits = 88, kLevelBits = 8;
  in.skip(kProfileBits + kLevelBits);
  if (subLayers == 0) return;
  std::size_t bits = 0;
  for (unsigned layer = 0; layer < subLayers; ++layer) {
    if (in.flag()) bits += kProfileBits;
    if (in.flag()) bits += kLevelBits;
  }
  in.skip(2 * (8 - subLayers) + bits);
}

void SkipHevcScalingLists(BitReader& in) {
  for (int size = 0; size < 4; ++size) {
    for (int matrix = 0; matrix < 6; matrix += size == 3 ? 3 : 1) {
      SkipGolombs(in, in.flag() ? (size == 0 ? 16 : 64) + (size > 1) : 1);
    }
  }
}

void SkipHevcReferenceSets(BitReader& in) {
  const std::uint32_t sets = in.golomb();
  std::uint64_t pictures = 0;  // of the set before, from which the next may be predicted
  for (std::uint32_t set = 0; set < sets && !in.overrun(); ++set) {
    if (set > 0 && in.flag()) {
      in.skip(1);
      in.golomb();
      const std::uint64_t candidates = pictures + 1;
      pictures = 0;
      for (std::uint64_t i = 0; i < candidates && !in.overrun(); ++i) pictures += in.flag() || in.flag();
    } else {
      pictures = in.golomb();
      pictures += in.golomb();
      for (std::uint64_t i = 0; i < pictures && !in.overrun(); ++i) {
        in.golomb();
        in.skip(1);
      }
    }
  }
}

}  // namespace

bool IsHighAvcProfile(std::uint8_t profile) {
  constexpr std::uint8_t kHigh[] = {44, 83, 86, 100, 110, 118, 122, 128, 134, 135, 138, 139, 144, 244};
  return std::ranges::find(kHigh, profile) != std::end(kHigh);
}

bool AvcSequenceStatesFullRange(Bytes unit) {
  const std::vector<std::uint8_t> bytes = Unescaped(unit);
  BitReader in(bytes);
  in.skip(8);
  const std::uint8_t profile = in.bits(8);
  in.skip(16);  // constraints, level
  in.golomb();  // id
  if (IsHighAvcProfile(profile)) {
    const bool is444 = in.golomb() == 3;
    in.skip(is444);
    SkipGolombs(in, 2);  // bit depths
    in.skip(1);
    if (in.flag()) SkipAvcScalingLists(in, is444 ? 12 : 8);
  }
  in.golomb();  // bits of a frame number
  SkipAvcPictureOrder(in);
  in.golomb();  // reference frames
  in.skip(1);
  SkipGolombs(in, 2);          // size
  if (!in.flag()) in.skip(1);  // fields
  in.skip(1);
  if (in.flag()) SkipGolombs(in, 4);  // cropping
  return ReadFullRange(in);
}

bool HevcSequenceStatesFullRange(Bytes unit) {
  const std::vector<std::uint8_t> bytes = Unescaped(unit);
  BitReader in(bytes);
  in.skip(16 + 4);
  const unsigned subLayers = in.bits(3);
  in.skip(1);
  SkipHevcProfiles(in, subLayers);
  in.golomb();                        // id
  if (in.golomb() == 3) in.skip(1);   // chroma format
  SkipGolombs(in, 2);                 // size
  if (in.flag()) SkipGolombs(in, 4);  // cropping
  SkipGolombs(in, 2);                 // bit depths
  const std::size_t orderBits = std::size_t{in.golomb()} + 4;
  SkipGolombs(in, 3 * (in.flag() ? subLayers + 1 : 1));  // buffering
  SkipGolombs(in, 6);                                    // block sizes
  if (in.flag() && in.flag()) SkipHevcScalingLists(in);
  in.skip(2);
  if (in.flag()) {  // raw blocks
    in.skip(8);
    SkipGolombs(in, 2);
    in.skip(1);
  }
  SkipHevcReferenceSets(in);
  if (in.flag()) in.skip(std::min<std::size_t>(in.golomb(), 32) * (orderBits + 1));  // long-term references
  in.skip(2);
  return ReadFullRange(in);
}

}  // namespace zadaradud::media
