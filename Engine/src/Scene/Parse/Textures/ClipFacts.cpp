#include "Scene/Parse/Textures/ClipFacts.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <mutex>
#include <utility>

#include "Fs/CBinaryStream.h"

namespace zadaradud {
namespace {

class StreamWindow final : public ClipBytes {
 public:
  StreamWindow(std::shared_ptr<fs::IBinaryStream> stream, std::uint64_t offset, std::uint64_t size)
      : stream_(std::move(stream)), offset_(offset), size_(size) {}

  std::uint64_t size() const override { return size_; }
  bool ioFailed() const override { return failed_; }

  std::size_t readAt(std::uint64_t position, void* buffer, std::size_t count) override {
    if (count == 0 || position >= size_) return 0;
    const std::lock_guard lock(mutex_);
    if (!stream_->SeekSet(static_cast<std::int64_t>(offset_ + position))) {
      failed_ = true;
      return 0;
    }
    return stream_->Read(buffer, std::min<std::uint64_t>(count, size_ - position));
  }

 private:
  std::mutex mutex_;  // a seek and its read belong together
  const std::shared_ptr<fs::IBinaryStream> stream_;
  const std::uint64_t offset_, size_;
  std::atomic<bool> failed_ = false;
};

class Memory final : public ClipBytes {
 public:
  explicit Memory(std::span<const std::uint8_t> bytes) : bytes_(bytes) {}

  std::uint64_t size() const override { return bytes_.size(); }
  std::size_t readAt(std::uint64_t position, void* buffer, std::size_t count) override {
    if (position >= bytes_.size()) return 0;
    const auto read = std::min<std::uint64_t>(count, bytes_.size() - position);
    std::memcpy(buffer, bytes_.data() + position, read);
    return read;
  }

 private:
  const std::span<const std::uint8_t> bytes_;
};

}  // namespace

std::optional<ClipFacts> ProbeStreamWindow(const ClipProbe& probe, std::shared_ptr<fs::IBinaryStream> stream,
                                           std::uint64_t offset, std::uint64_t length) {
  if (!probe || !stream || length == 0) return std::nullopt;
  return probe(std::make_shared<StreamWindow>(std::move(stream), offset, length));
}

std::optional<ClipFacts> ProbeMemory(const ClipProbe& probe, std::span<const std::uint8_t> bytes) {
  if (!probe || bytes.empty()) return std::nullopt;
  return probe(std::make_shared<Memory>(bytes));
}

std::optional<ClipFacts> ProbeHostFile(const ClipProbe& probe, const std::string& path) {
  if (!probe) return std::nullopt;
  const auto stream = fs::t_CreateCBinaryStream<fs::IBinaryStream>(path, "rb");
  const std::int64_t size = stream ? stream->Size() : 0;
  return size > 0 ? ProbeStreamWindow(probe, stream, 0, static_cast<std::uint64_t>(size)) : std::nullopt;
}

}  // namespace zadaradud
