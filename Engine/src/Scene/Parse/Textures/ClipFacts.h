// What the reader of textures must know of a video clip, and how it asks those who can read one.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>

#include "Fs/IBinaryStream.h"

namespace zadaradud {

struct ClipFacts {
  std::int32_t width = 0, height = 0;  // as displayed
  double duration = 0;                 // seconds; 0 when it isn't known
};

// The bytes of a clip, wherever they lie. May be read on several threads at once.
class ClipBytes {
 public:
  virtual ~ClipBytes() = default;
  virtual std::uint64_t size() const = 0;
  // The number of bytes read; fewer than asked for only at the end or on failure.
  virtual std::size_t readAt(std::uint64_t position, void* buffer, std::size_t count) = 0;
  virtual bool ioFailed() const { return false; }
};

// Answers nothing for what isn't a readable clip. An empty one stands for a system that plays none.
using ClipProbe = std::function<std::optional<ClipFacts>(const std::shared_ptr<ClipBytes>&)>;

// The same question about a part of a stream, about bytes in memory (which must outlive the call), and about a file.
std::optional<ClipFacts> ProbeStreamWindow(const ClipProbe& probe, std::shared_ptr<fs::IBinaryStream> stream,
                                           std::uint64_t offset, std::uint64_t length);
std::optional<ClipFacts> ProbeMemory(const ClipProbe& probe, std::span<const std::uint8_t> bytes);
std::optional<ClipFacts> ProbeHostFile(const ClipProbe& probe, const std::string& path);

}  // namespace zadaradud
