// Buffers for what is read from texture files. Sizes come from the files, so a buffer that can't be had is no
// exception.
#pragma once

#include <sys/mman.h>

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <new>

#include "Scene/Image.h"
#include "Scene/Parse/Textures/TexStream.h"

namespace zadaradud {

// Null when there is no memory.
inline ImageData::Pixels AllocateBytes(std::size_t size) {
  // Touching fresh memory for the first time takes as long as decompressing into it, unless its pages are large.
  constexpr std::size_t kLargePage = 2 << 20;
  if (size < kLargePage) return {new (std::nothrow) std::uint8_t[size], [](std::uint8_t* bytes) { delete[] bytes; }};
  void* bytes = nullptr;
  if (posix_memalign(&bytes, kLargePage, size) != 0) bytes = nullptr;
  if (bytes) madvise(bytes, size & ~(kLargePage - 1), MADV_HUGEPAGE);
  return {static_cast<std::uint8_t*>(bytes), [](std::uint8_t* used) { std::free(used); }};
}

// What an LZ4 block of that many bytes can hold at most. Files that claim more are damaged, or mean harm.
constexpr std::uint64_t MostExpandedBytes(std::uint64_t compressed) { return compressed * 255 + 255; }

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
