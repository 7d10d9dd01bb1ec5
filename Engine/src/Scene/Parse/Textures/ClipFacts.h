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
#include "Media/ByteSource.h"

namespace zadaradud {

struct ClipFacts {
  std::int32_t width = 0, height = 0;  // as displayed
  double duration = 0;                 // seconds; 0 when it isn't known
};

// Answers nothing for what isn't a readable clip, and says why where `error` is given. An empty one stands for a
// system that plays none.
using ClipProbe =
    std::function<std::optional<ClipFacts>(const std::shared_ptr<media::ByteSource>& clip, std::string* error)>;

// The probe of the engine's own readers.
std::optional<ClipFacts> ProbeClip(const std::shared_ptr<media::ByteSource>& clip, std::string* error);

// The same question about a part of a stream, about bytes in memory (which must outlive the call), and about a file.
std::optional<ClipFacts> ProbeStreamWindow(const ClipProbe& probe, std::shared_ptr<fs::IBinaryStream> stream,
                                           std::uint64_t offset, std::uint64_t length, std::string* error = nullptr);
std::optional<ClipFacts> ProbeMemory(const ClipProbe& probe, std::span<const std::uint8_t> bytes);
std::optional<ClipFacts> ProbeHostFile(const ClipProbe& probe, const std::string& path, std::string* error = nullptr);

}  // namespace zadaradud
