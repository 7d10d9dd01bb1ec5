#include "Media/Codecs/NalUnits.h"

#include "Media/Codecs/CodecConfig.h"

namespace zadaradud::media {
namespace {

enum class UnitRole { kNeeded, kSkippable, kDisposableSlice };

UnitRole AvcRoleOf(Bytes unit) {
  const unsigned type = AvcUnitType(unit);
  if (type >= 1 && type <= 4 && (unit[0] >> 5 & 3) == 0) return UnitRole::kDisposableSlice;
  return type == 6 || type == 9 || type == 12 ? UnitRole::kSkippable : UnitRole::kNeeded;
}

// A picture that its own temporal layer does not refer to may still serve a higher one.
UnitRole HevcRoleOf(Bytes unit, unsigned temporalLayers) {
  if (unit.size() < 2) return UnitRole::kNeeded;
  const unsigned type = HevcUnitType(unit);
  const unsigned layer = (unit[0] & 1) << 5 | unit[1] >> 3;
  if (type <= 15 && type % 2 == 0 && layer == 0 && (unit[1] & 7u) == temporalLayers) return UnitRole::kDisposableSlice;
  return type == 35 || (type >= 38 && type <= 40) ? UnitRole::kSkippable : UnitRole::kNeeded;
}

}  // namespace

std::vector<Bytes> NalUnitsOf(Bytes sample, std::size_t lengthSize) {
  std::vector<Bytes> units;
  for (ByteReader reader(sample);;) {
    const Bytes unit = reader.take(reader.number(lengthSize));
    if (unit.empty()) return units;
    units.push_back(unit);
  }
}

bool IsDisposableSample(const VideoStreamInfo& info, Bytes sample) {
  const std::size_t lengthSize = NalLengthSizeOf(info.configType, info.config);
  if (lengthSize == 0 || lengthSize == 3) return false;
  const bool hevc = info.configType == FourCC("hvcC");
  const unsigned temporalLayers = hevc ? info.config[21] >> 3 & 7 : 1;
  if (temporalLayers == 0) return false;

  bool sliceSeen = false;
  for (ByteReader reader(sample); reader.remaining() > 0;) {
    const Bytes unit = reader.take(reader.number(lengthSize));
    if (unit.empty()) return false;
    const UnitRole role = hevc ? HevcRoleOf(unit, temporalLayers) : AvcRoleOf(unit);
    if (role == UnitRole::kNeeded) return false;
    sliceSeen |= role == UnitRole::kDisposableSlice;
  }
  return sliceSeen;
}

}  // namespace zadaradud::media
