// Buffers for what is read from texture files. Sizes come from the files, so a buffer that can't be had is no
// exception.
#pragma once

#include <cstddef>
#include <cstdint>
#include <new>

#include "Scene/Image.h"
#include "Scene/Parse/TexStream.h"

namespace zadaradud {

// Null when there is no memory.
inline ImageData::Pixels AllocateBytes(std::size_t size) {
  return {new (std::nothrow) std::uint8_t[size], [](std::uint8_t* bytes) { delete[] bytes; }};
}

// The next bytes of a file, as they are. Without pixels when they can't be had.
inline ImageData ReadBytes(TexStream& file, std::size_t size) {
  ImageData data;
  if (size > file.left()) return data;
  data.pixels = AllocateBytes(size);
  if (!data.pixels || !file.Read(data.pixels.get(), size)) data.pixels.reset();
  data.byteSize = data.pixels ? static_cast<std::int64_t>(size) : 0;
  return data;
}

}  // namespace zadaradud
