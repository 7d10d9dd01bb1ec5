#include "Media/ByteSource.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <utility>

namespace zadaradud::media {
namespace {

constexpr std::size_t kPageBytes = 4096;
constexpr std::size_t kSpillChunkBytes = 8 << 20;

class MemoryByteSource final : public ByteSource {
 public:
  MemoryByteSource(std::shared_ptr<const void> owner, const std::uint8_t* data, std::size_t size)
      : owner_(std::move(owner)), data_(size ? data : nullptr), size_(size) {}

  std::uint64_t size() const override { return size_; }

  std::size_t readAt(std::uint64_t offset, void* destination, std::size_t count) const override {
    if (count == 0 || offset >= size_) return 0;
    count = std::min<std::uint64_t>(count, size_ - offset);
    std::memcpy(destination, data_ + offset, count);
    return count;
  }

  const std::uint8_t* view(std::uint64_t offset, std::size_t count) const override {
    return data_ && offset <= size_ && size_ - offset >= count ? data_ + offset : nullptr;
  }

 private:
  const std::shared_ptr<const void> owner_;
  const std::uint8_t* const data_;
  const std::size_t size_;
};

class FileByteSource final : public ByteSource {
 public:
  FileByteSource(int fd, std::uint64_t size, std::size_t blockSize)
      : fd_(fd), size_(size), blockSize_(std::max(blockSize, kPageBytes)) {}
  ~FileByteSource() override { close(fd_); }

  std::uint64_t size() const override { return size_; }
  bool ioFailed() const override { return failed_; }

  std::size_t readAt(std::uint64_t offset, void* destination, std::size_t count) const override {
    if (count == 0 || offset >= size_) return 0;
    const std::lock_guard lock(mutex_);
    auto* const out = static_cast<std::uint8_t*>(destination);
    const std::size_t want = std::min<std::uint64_t>(count, size_ - offset);
    std::size_t done = 0;
    while (done < want) {
      const std::uint64_t position = offset + done;
      const std::size_t rest = want - done;
      if (rest >= blockSize_) return done + readFile(position, out + done, rest);
      if (!cached(position)) refill(position);
      if (!cached(position)) break;
      const std::size_t inBlock = position - cacheOffset_;
      const std::size_t piece = std::min(rest, cache_.size() - inBlock);
      std::memcpy(out + done, cache_.data() + inBlock, piece);
      done += piece;
    }
    return done;
  }

 private:
  bool cached(std::uint64_t position) const {
    return position >= cacheOffset_ && position - cacheOffset_ < cache_.size();
  }

  void refill(std::uint64_t position) const {
    cacheOffset_ = position / kPageBytes * kPageBytes;
    cache_.resize(std::min<std::uint64_t>(size_ - cacheOffset_, blockSize_));
    cache_.resize(readFile(cacheOffset_, cache_.data(), cache_.size()));
  }

  std::size_t readFile(std::uint64_t position, std::uint8_t* out, std::size_t count) const {
    std::size_t done = 0;
    while (done < count) {
      const ssize_t got = pread(fd_, out + done, count - done, static_cast<off_t>(position + done));
      if (got < 0 && errno == EINTR) continue;
      if (got < 0) failed_ = true;
      if (got <= 0) break;
      done += got;
    }
    return done;
  }

  const int fd_;
  const std::uint64_t size_;
  const std::size_t blockSize_;
  mutable std::mutex mutex_;
  mutable std::vector<std::uint8_t> cache_;
  mutable std::uint64_t cacheOffset_ = 0;
  mutable std::atomic<bool> failed_ = false;
};

std::shared_ptr<ByteSource> SystemFailure(Error* error, const char* what) {
  const char* const reason = std::strerror(errno);
  Fail(error, ErrorKind::kReadFailed, std::string(what) + reason, 0);
  return nullptr;
}

std::string SpillTemplate() {
  const char* const chosen = std::getenv("TMPDIR");
  std::string path = chosen && *chosen ? chosen : "/tmp";
  if (!path.ends_with('/')) path += '/';
  return path + "zorvane-video-XXXXXX";
}

}  // namespace

std::shared_ptr<ByteSource> MakeMemoryByteSource(std::shared_ptr<const void> owner, const std::uint8_t* data,
                                                 std::size_t size) {
  return std::make_shared<MemoryByteSource>(std::move(owner), data, size);
}

std::shared_ptr<ByteSource> MakeMemoryByteSource(std::vector<std::uint8_t> bytes) {
  const auto holder = std::make_shared<const std::vector<std::uint8_t>>(std::move(bytes));
  return MakeMemoryByteSource(holder, holder->data(), holder->size());
}

std::shared_ptr<ByteSource> OpenFileByteSource(const std::string& path, Error* error, std::size_t blockSize) {
  // Without O_NONBLOCK, opening a named pipe would wait for a writer before it could be refused.
  const int fd = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
  if (fd < 0) return SystemFailure(error, "cannot open the file: ");
  struct stat facts {};
  if (fstat(fd, &facts) != 0 || !S_ISREG(facts.st_mode) || facts.st_size < 0) {
    close(fd);
    Fail(error, ErrorKind::kReadFailed, "not a regular file", 0);
    return nullptr;
  }
  return std::make_shared<FileByteSource>(fd, facts.st_size, blockSize);
}

std::shared_ptr<ByteSource> MakeSpilledByteSource(const std::uint8_t* data, std::size_t size, Error* error,
                                                  std::size_t blockSize) {
  std::string path = SpillTemplate();
  const int fd = mkostemp(path.data(), O_CLOEXEC);
  if (fd < 0) return SystemFailure(error, "cannot create a temporary file: ");
  unlink(path.c_str());
  auto source = std::make_shared<FileByteSource>(fd, size, blockSize);
  for (std::size_t done = 0; done < size;) {
    const ssize_t written = write(fd, data + done, std::min(size - done, kSpillChunkBytes));
    if (written < 0 && errno == EINTR) continue;
    if (written < 0) return SystemFailure(error, "cannot write the temporary file: ");
    done += written;
  }
  return source;
}

bool ReadExact(const ByteSource& source, std::uint64_t offset, void* destination, std::size_t count) {
  return source.readAt(offset, destination, count) == count;
}

bool ReadVector(const ByteSource& source, std::uint64_t offset, std::uint64_t length, std::uint64_t limit,
                std::vector<std::uint8_t>* out, Error* error) {
  const auto fail = [&](ErrorKind kind, std::string message) {
    out->clear();
    return Fail(error, kind, std::move(message), offset);
  };
  if (length > limit) {
    return fail(ErrorKind::kLimitExceeded,
                "a " + std::to_string(length) + " byte read exceeds the " + std::to_string(limit) + " byte limit");
  }
  if (offset > source.size() || source.size() - offset < length) {
    return fail(ErrorKind::kTruncated, "the input ends before " + std::to_string(length) + " bytes");
  }
  out->resize(length);
  if (ReadExact(source, offset, out->data(), length)) return true;
  return source.ioFailed() ? fail(ErrorKind::kReadFailed, "the read failed")
                           : fail(ErrorKind::kTruncated, "the input ends early");
}

}  // namespace zadaradud::media
