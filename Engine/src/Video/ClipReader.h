// A clip in either container, told by its bytes.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "Media/IsoBmff/IsoBmffReader.h"
#include "Media/Matroska/MatroskaReader.h"

namespace zadaradud::video {

enum class Container { kUnknown, kIsoBmff, kMatroska };

Container ContainerOf(const media::ByteSource& source);

class ClipReader {
 public:
  // The container must be a known one.
  static std::optional<ClipReader> Open(Container container, std::shared_ptr<media::ByteSource> source,
                                        media::Error* error, const media::MatroskaOptions& matroskaOptions = {});

  const media::VideoStreamInfo& info() const { return iso_ ? iso_->info : matroska_->info; }
  const std::vector<media::Sample>& samples() const { return iso_ ? iso_->samples : matroska_->samples; }
  const media::KeyframeIndex& keyframes() const { return iso_ ? iso_->keyframes : matroska_->keyframes; }
  const media::Vp9FrameHeader* vp9Header() const {
    return matroska_ && matroska_->vp9Header ? &*matroska_->vp9Header : nullptr;
  }
  // Pictures from this time on were cut away.
  std::int64_t cutAt() const { return iso_ && iso_->editDuration > 0 ? iso_->editDuration : INT64_MAX; }
  double durationSeconds() const;

  bool readSample(std::size_t index, std::vector<std::uint8_t>* out, media::Error* error) const {
    return iso_ ? iso_->readSample(index, out, error) : matroska_->readSample(index, out, error);
  }

 private:
  std::unique_ptr<media::IsoBmffReader> iso_;
  std::unique_ptr<media::MatroskaReader> matroska_;
};

struct VideoMetadata {
  std::uint32_t width = 0, height = 0;  // as displayed
  double durationSeconds = 0;           // 0: not known
};

// Without a decoder, and reading as little as the container allows.
std::optional<VideoMetadata> ProbeVideoMetadataFromSource(const std::shared_ptr<media::ByteSource>& source,
                                                          std::string* error);
std::optional<VideoMetadata> ProbeVideoMetadataFromMemory(std::span<const std::uint8_t> bytes, std::string* error);

}  // namespace zadaradud::video
