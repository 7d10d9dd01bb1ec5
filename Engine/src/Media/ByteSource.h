// The bytes of a clip, wherever they lie: in memory, in a file, or in a temporary file without a name.
// A source is shared by a reader and whatever is made from it, and may be read on several threads at once.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "Media/Error.h"

namespace zadaradud::media {

class ByteSource {
 public:
  virtual ~ByteSource() = default;
  virtual std::uint64_t size() const = 0;
  // The number of bytes copied: fewer than asked for at the end, after a failure, or when a file has shrunk.
  virtual std::size_t readAt(std::uint64_t offset, void* destination, std::size_t count) const = 0;
  // The bytes in place, valid while the source lives; null where they must be copied.
  virtual const std::uint8_t* view(std::uint64_t /*offset*/, std::size_t /*count*/) const { return nullptr; }
  // True for good, once the operating system has refused a read.
  virtual bool ioFailed() const { return false; }
};

// Reads smaller than a block are served from one cached block.
inline constexpr std::size_t kFileBlockBytes = 65536;

// `owner` keeps the bytes alive; without one the caller does.
std::shared_ptr<ByteSource> MakeMemoryByteSource(std::shared_ptr<const void> owner, const std::uint8_t* data,
                                                 std::size_t size);
std::shared_ptr<ByteSource> MakeMemoryByteSource(std::vector<std::uint8_t> bytes);

std::shared_ptr<ByteSource> OpenFileByteSource(const std::string& path, Error* error,
                                               std::size_t blockSize = kFileBlockBytes);

// Copies the bytes into a file below $TMPDIR that disappears with the source, even after a crash.
std::shared_ptr<ByteSource> MakeSpilledByteSource(const std::uint8_t* data, std::size_t size, Error* error,
                                                  std::size_t blockSize = kFileBlockBytes);

bool ReadExact(const ByteSource& source, std::uint64_t offset, void* destination, std::size_t count);

// Checks the length against the limit and the source before it allocates. A failure leaves `out` empty.
bool ReadVector(const ByteSource& source, std::uint64_t offset, std::uint64_t length, std::uint64_t limit,
                std::vector<std::uint8_t>* out, Error* error);

}  // namespace zadaradud::media
