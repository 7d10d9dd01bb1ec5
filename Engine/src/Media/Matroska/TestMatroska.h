// Matroska files, made element by element.
#pragma once

#include <bit>
#include <cstdint>
#include <string>

#include "Media/TestClips.h"

namespace zadaradud::testing::matroska {

inline std::string Id(std::uint32_t id) { return BigEndianBytes(id, (std::bit_width(id) + 7) / 8); }
inline std::string Element(std::uint32_t id, const std::string& payload) {
  return Id(id) + BigEndianBytes(0x10000000 | payload.size(), 4) + payload;
}
inline std::string Unsized(std::uint32_t id, const std::string& payload = "") { return Id(id) + "\xFF" + payload; }
inline std::string Number(std::uint32_t id, std::uint64_t value) { return Element(id, BigEndianBytes(value, 8)); }
inline std::string Real(std::uint32_t id, double value) { return Number(id, std::bit_cast<std::uint64_t>(value)); }

inline std::string Header(const std::string& more = "") { return Element(0x1A45DFA3, Element(0x4282, "webm") + more); }
inline std::string Track(int number, int type, const std::string& codec, const std::string& more = "") {
  return Element(0xAE, Number(0xD7, number) + Number(0x83, type) + Element(0x86, codec) + more);
}

inline std::string BlockData(int track, int time, int flags, const std::string& data) {
  return char(0x80 | track) + BigEndianBytes(time, 2) + char(flags) + data;
}
inline std::string Block(int track, int time, int flags, const std::string& data = "data") {
  return Element(0xA3, BlockData(track, time, flags, data));
}
inline std::string Cluster(const std::string& children) { return Element(0x1F43B675, children); }
inline std::string File(const std::string& segment) { return Header() + Element(0x18538067, segment); }

}  // namespace zadaradud::testing::matroska
