#include "Media/IsoBmff/Box.h"

#include <algorithm>
#include <iterator>

#include "Media/VideoStreamInfo.h"

namespace zadaradud::media {

bool MayBeginAFile(std::uint32_t boxType) {
  constexpr std::uint32_t kFirst[] = {FourCC("ftyp"), FourCC("styp"), FourCC("moov"), FourCC("mdat"),
                                      FourCC("moof"), FourCC("free"), FourCC("skip"), FourCC("wide"),
                                      FourCC("junk"), FourCC("pnot"), FourCC("sidx"), FourCC("uuid")};
  return std::ranges::find(kFirst, boxType) != std::end(kFirst);
}

bool NextBox(ByteReader& reader, std::uint64_t payloadOffset, Box& box, Error* error) {
  const std::size_t start = reader.pos;
  box.offset = payloadOffset + start;
  const auto corrupt = [&](const std::string& text) { return Fail(error, ErrorKind::kCorrupt, text, box.offset); };
  std::uint64_t size = reader.u32();
  box.type = reader.u32();
  if (!reader.ok) return corrupt("a box header is cut short");
  if (size == 0) {
    size = reader.size - start;
  } else if (size == 1) {
    size = reader.u64();
    if (!reader.ok) return corrupt("a 64-bit box size is cut short");
  }
  const std::size_t headerBytes = reader.pos - start;
  if (size < headerBytes) return corrupt("a box is smaller than its own header");
  box.payloadOffset = box.offset + headerBytes;
  box.payload = reader.take(size - headerBytes);
  return reader.ok || corrupt(FourCCString(box.type) + " box extends past its parent");
}

bool WalkBoxes(const Box& parent, Error* error, const std::function<bool(const Box&)>& handle) {
  for (ByteReader reader(parent.payload); reader.remaining() > 0;) {
    Box child;
    if (!NextBox(reader, parent.payloadOffset, child, error) || !handle(child)) return false;
  }
  return true;
}

}  // namespace zadaradud::media
