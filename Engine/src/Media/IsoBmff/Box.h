// The encoding below MP4: nested boxes, each a size, a type and a payload.
#pragma once

#include <cstdint>
#include <functional>

#include "Media/ByteReader.h"
#include "Media/Error.h"

namespace zadaradud::media {

struct Box {
  std::uint32_t type = 0;
  std::uint64_t offset = 0, payloadOffset = 0;  // in the file
  Bytes payload;
};

bool MayBeginAFile(std::uint32_t boxType);

// Reads the next child of a payload in memory that lies at `payloadOffset` in the file.
bool NextBox(ByteReader& reader, std::uint64_t payloadOffset, Box& box, Error* error);

// Hands each child to `handle`, which answers false to fail.
bool WalkBoxes(const Box& parent, Error* error, const std::function<bool(const Box&)>& handle);

}  // namespace zadaradud::media
