#include "Media/Matroska/Lacing.h"

#include "Media/Matroska/Ebml.h"

namespace zadaradud::media {
namespace {

const char* ReadXiphSizes(ByteReader& reader, std::size_t count, std::vector<std::uint64_t>& sizes) {
  while (sizes.size() < count) {
    std::uint64_t size = 0;
    std::uint8_t byte;
    do size += byte = reader.u8();
    while (byte == 255);
    sizes.push_back(size);
  }
  return reader.ok ? nullptr : "a Xiph lace table is cut short";
}

// The first size is written even where the only frame needs none.
const char* ReadEbmlSizes(ByteReader& reader, std::size_t count, std::vector<std::uint64_t>& sizes) {
  do {
    const auto coded = ebml::ReadVint(reader);
    if (!coded) return "an EBML lace table is invalid";
    const std::uint64_t size = sizes.empty() ? coded->value : sizes.back() + coded->asSigned();
    if (static_cast<std::int64_t>(size) < 0) return "an EBML lace size is negative";
    sizes.push_back(size);
  } while (sizes.size() < count);
  sizes.resize(count);
  return nullptr;
}

}  // namespace

const char* ReadLaceTable(Lacing lacing, Bytes start, std::uint64_t dataBytes, LaceTable& table) {
  ByteReader reader(start);
  const std::size_t frames = reader.u8() + 1;
  auto& sizes = table.frameSizes;
  sizes.clear();
  if (lacing == Lacing::kFixed) {
    if ((dataBytes - 1) % frames != 0) return "fixed-size lacing does not divide the block evenly";
    sizes.assign(frames - 1, (dataBytes - 1) / frames);
  } else if (const char* fault = (lacing == Lacing::kXiph ? ReadXiphSizes : ReadEbmlSizes)(reader, frames - 1, sizes)) {
    return fault;
  }

  table.bytes = reader.pos;
  std::uint64_t left = dataBytes - table.bytes;
  for (const std::uint64_t size : sizes) {
    if (size > left) return "laced frame sizes exceed the block";
    left -= size;
  }
  sizes.push_back(left);
  return nullptr;
}

}  // namespace zadaradud::media
