#include "Scene/Parse/Textures/ClipFacts.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <utility>

#include "Video/ClipReader.h"

namespace zadaradud {
namespace {

class StreamWindow final : public media::ByteSource {
 public:
  StreamWindow(std::shared_ptr<fs::IBinaryStream> stream, std::uint64_t offset, std::uint64_t size)
      : stream_(std::move(stream)), offset_(offset), size_(size) {}

  std::uint64_t size() const override { return size_; }
  bool ioFailed() const override { return failed_; }

  std::size_t readAt(std::uint64_t position, void* buffer, std::size_t count) const override {
    if (count == 0 || position >= size_) return 0;
    const std::lock_guard lock(mutex_);
    if (!stream_->SeekSet(static_cast<std::int64_t>(offset_ + position))) {
      failed_ = true;
      return 0;
    }
    return stream_->Read(buffer, std::min<std::uint64_t>(count, size_ - position));
  }

 private:
  mutable std::mutex mutex_;  // a seek and its read belong together
  const std::shared_ptr<fs::IBinaryStream> stream_;
  const std::uint64_t offset_, size_;
  mutable std::atomic<bool> failed_ = false;
};

}  // namespace

std::optional<ClipFacts> ProbeClip(const std::shared_ptr<media::ByteSource>& clip, std::string* error) {
  const auto facts = video::ProbeVideoMetadataFromSource(clip, error);
  if (!facts) return std::nullopt;
  return ClipFacts{static_cast<std::int32_t>(facts->width), static_cast<std::int32_t>(facts->height),
                   facts->durationSeconds};
}

std::optional<ClipFacts> ProbeStreamWindow(const ClipProbe& probe, std::shared_ptr<fs::IBinaryStream> stream,
                                           std::uint64_t offset, std::uint64_t length, std::string* error) {
  if (!probe || !stream || length == 0) return std::nullopt;
  return probe(std::make_shared<StreamWindow>(std::move(stream), offset, length), error);
}

std::optional<ClipFacts> ProbeMemory(const ClipProbe& probe, std::span<const std::uint8_t> bytes) {
  if (!probe || bytes.empty()) return std::nullopt;
  return probe(media::MakeMemoryByteSource(nullptr, bytes.data(), bytes.size()), nullptr);
}

std::optional<ClipFacts> ProbeHostFile(const ClipProbe& probe, const std::string& path, std::string* error) {
  if (!probe) return std::nullopt;
  media::Error fault;
  if (const auto file = media::OpenFileByteSource(path, &fault)) return probe(file, error);
  media::Fail(error, Describe(fault));
  return std::nullopt;
}

}  // namespace zadaradud
