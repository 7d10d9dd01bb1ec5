#include "Video/ClipReader.h"

#include <utility>

#include "Video/VideoTextureFrame.h"

namespace zadaradud::video {
namespace {

std::nullopt_t NoAnswer(std::string* error, std::string text) {
  media::Fail(error, std::move(text));
  return std::nullopt;
}

}  // namespace

Container ContainerOf(const media::ByteSource& source) {
  if (media::LooksLikeIsoBmff(source)) return Container::kIsoBmff;
  return media::LooksLikeMatroska(source) ? Container::kMatroska : Container::kUnknown;
}

std::optional<ClipReader> ClipReader::Open(Container container, std::shared_ptr<media::ByteSource> source,
                                           media::Error* error, const media::MatroskaOptions& matroskaOptions) {
  ClipReader clip;
  if (container == Container::kIsoBmff) {
    clip.iso_ = media::IsoBmffReader::Open(std::move(source), error);
  } else {
    clip.matroska_ = media::MatroskaReader::Open(std::move(source), error, matroskaOptions);
  }
  if (!clip.iso_ && !clip.matroska_) return std::nullopt;
  return clip;
}

double ClipReader::durationSeconds() const {
  return info().duration > 0 && info().timescale > 0 ? static_cast<double>(info().duration) / info().timescale : 0;
}

std::optional<VideoMetadata> ProbeVideoMetadataFromSource(const std::shared_ptr<media::ByteSource>& source,
                                                          std::string* error) {
  if (!source) return NoAnswer(error, "no source");
  const Container container = ContainerOf(*source);
  if (container == Container::kUnknown) return NoAnswer(error, "neither an ISO base media file nor Matroska");
  media::Error fault;
  auto clip = ClipReader::Open(container, source, &fault, {.indexClusters = false});
  // A file that was written to a pipe tells its duration only by its last frame.
  if (clip && container == Container::kMatroska && clip->info().duration <= 0) {
    clip = ClipReader::Open(container, source, &fault);
  }
  if (!clip) return NoAnswer(error, media::Describe(fault));
  const media::VideoStreamInfo& info = clip->info();
  const auto display = ResolveVideoDisplayTransform(info.displayMatrix, info.width, info.height);
  if (!display) return NoAnswer(error, kInvalidDisplayTransform);
  return VideoMetadata{display->width, display->height, clip->durationSeconds()};
}

std::optional<VideoMetadata> ProbeVideoMetadataFromMemory(std::span<const std::uint8_t> bytes, std::string* error) {
  if (bytes.empty()) return NoAnswer(error, "empty payload");
  return ProbeVideoMetadataFromSource(media::MakeMemoryByteSource(nullptr, bytes.data(), bytes.size()), error);
}

}  // namespace zadaradud::video
