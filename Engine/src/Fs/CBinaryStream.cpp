#include "Fs/CBinaryStream.h"

#include <sys/stat.h>

#include <cerrno>
#include <climits>
#include <cstdio>
#include <cstring>
#include <string>

#include "Utils/Log.h"

namespace zadaradud::fs {
namespace {

// A stream has one owner, so the C library's locks around each small read would be in vain.
template <class Base>
class CBinaryStream final : public Base {
 public:
  CBinaryStream(std::FILE* file, bool writable) : file_(file), writable_(writable) {}
  ~CBinaryStream() override { std::fclose(file_); }

  std::size_t Read(void* buffer, std::size_t count) override { return fread_unlocked(buffer, 1, count, file_); }

  char* Gets(char* buffer, std::size_t size) override {
    if (!buffer || size == 0) return nullptr;
    return fgets_unlocked(buffer, size > INT_MAX ? INT_MAX : static_cast<int>(size), file_);
  }

  std::int64_t Tell() const override { return ftello(file_); }

  std::int64_t Size() const override {
    if (!writable_) {
      struct stat status;
      return fstat(fileno(file_), &status) == 0 ? status.st_size : 0;
    }
    const off_t position = ftello(file_);
    if (position < 0 || fseeko(file_, 0, SEEK_END) != 0) return 0;
    const off_t end = ftello(file_);
    fseeko(file_, position, SEEK_SET);
    return end < 0 ? 0 : end;
  }

  bool SeekSet(std::int64_t offset) override {
    return offset >= 0 && offset <= Size() && fseeko(file_, offset, SEEK_SET) == 0;
  }
  bool SeekCur(std::int64_t offset) override {
    const std::int64_t position = Tell();
    std::int64_t target;
    return position >= 0 && !__builtin_add_overflow(position, offset, &target) && SeekSet(target);
  }
  bool SeekEnd(std::int64_t offset) override {
    std::int64_t target;
    return !__builtin_add_overflow(Size(), offset, &target) && SeekSet(target);
  }

 protected:
  // Flushed at once: a full disk must show here, not when the stream closes and nobody can be told.
  bool Write_impl(const void* data, std::size_t count) override {
    return count == 0 || (fwrite_unlocked(data, 1, count, file_) == count && fflush_unlocked(file_) == 0);
  }

 private:
  std::FILE* const file_;
  const bool writable_;
};

std::nullptr_t Refuse(std::string_view path, const char* reason) {
  ZLOG_ERROR("can't open \"%.*s\": %s", static_cast<int>(path.size()), path.data(), reason);
  return nullptr;
}

}  // namespace

template <class Stream>
std::shared_ptr<Stream> t_CreateCBinaryStream(std::string_view hostPath, const char* mode) {
  if (hostPath.empty()) return Refuse(hostPath, "the path is empty");
  if (hostPath.find('\0') != std::string_view::npos) return Refuse(hostPath, "the path contains a NUL byte");

  std::FILE* file = std::fopen(std::string(hostPath).c_str(), mode);
  if (!file) return Refuse(hostPath, std::strerror(errno));
  struct stat status;
  if (fstat(fileno(file), &status) == 0 && S_ISDIR(status.st_mode)) {
    std::fclose(file);
    return Refuse(hostPath, "it is a folder, not a file");
  }
  const bool writable = mode[0] != 'r' || std::strchr(mode, '+');
  return std::make_shared<CBinaryStream<Stream>>(file, writable);
}

template std::shared_ptr<IBinaryStream> t_CreateCBinaryStream(std::string_view, const char*);
template std::shared_ptr<IBinaryStreamW> t_CreateCBinaryStream(std::string_view, const char*);

}  // namespace zadaradud::fs
