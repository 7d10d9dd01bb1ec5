#include "Scene/Parse/Textures/WPVideoCache.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <memory>
#include <span>
#include <system_error>
#include <thread>

#include "Utils/Log.h"
#include "Utils/Sha1.h"

namespace zadaradud {
namespace {

namespace stdfs = std::filesystem;

constexpr std::size_t kPiece = 1 << 20;

// Another user who could write here could choose what is played. Empty when there is no such folder.
stdfs::path PrivateFolder() {
  stdfs::path caches;
  if (const char* set = std::getenv("XDG_CACHE_HOME"); set && *set == '/')
    caches = set;
  else if (const char* home = std::getenv("HOME"); home && *home == '/')
    caches = stdfs::path(home) / ".cache";
  else
    return {};

  std::error_code error;
  const stdfs::path folder = caches / "zorvane" / "clips";
  stdfs::create_directories(folder.parent_path(), error);
  if (error || (mkdir(folder.c_str(), 0700) != 0 && errno != EEXIST)) return {};
  struct stat status;
  if (lstat(folder.c_str(), &status) != 0) return {};
  if (!S_ISDIR(status.st_mode) || status.st_uid != geteuid() || (status.st_mode & 0077) != 0) {
    ZLOG_ERROR("video cache: \"%s\" is not a private folder of this user", folder.c_str());
    return {};
  }
  return folder;
}

// Hands the whole stream to `take`, piece by piece. False when it can't all be read, or `take` refuses a piece.
template <class Take>
bool ForEachPiece(fs::IBinaryStream& stream, std::int64_t size, std::byte* buffer, Take take) {
  if (!stream.SeekSet(0)) return false;
  for (auto left = static_cast<std::size_t>(size); left > 0;) {
    const std::size_t count = std::min(left, kPiece);
    if (stream.Read(buffer, count) != count || !take(std::span(buffer, count))) return false;
    left -= count;
  }
  return true;
}

bool WriteAll(int file, std::span<const std::byte> bytes) {
  while (!bytes.empty()) {
    const ssize_t written = write(file, bytes.data(), bytes.size());
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return false;
    bytes = bytes.subspan(static_cast<std::size_t>(written));
  }
  return true;
}

bool IsComplete(const stdfs::path& file, std::int64_t size) {
  struct stat status;
  return lstat(file.c_str(), &status) == 0 && S_ISREG(status.st_mode) && status.st_size == size;
}

// Different for every copy that is being made, on any thread of any process.
std::string PartName(const std::string& name) {
  static std::atomic<std::uint64_t> serial = 0;
  const std::size_t thread = std::hash<std::thread::id>()(std::this_thread::get_id()) % 100000;
  return name + "." + std::to_string(getpid()) + "-" + std::to_string(serial++) + "-" + std::to_string(thread) +
         ".part";
}

bool CopyTo(const stdfs::path& part, fs::IBinaryStream& stream, std::int64_t size, std::byte* buffer) {
  const int file = open(part.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
  if (file < 0) return false;
  const bool written =
      ForEachPiece(stream, size, buffer, [&](std::span<const std::byte> piece) { return WriteAll(file, piece); }) &&
      fsync(file) == 0;
  if (close(file) == 0 && written) return true;
  unlink(part.c_str());
  return false;
}

// A link never replaces a complete copy that somebody else made meanwhile; a file of the wrong size is replaced.
bool Publish(const stdfs::path& part, const stdfs::path& target, std::int64_t size) {
  const bool published = link(part.c_str(), target.c_str()) == 0 || (errno == EEXIST && IsComplete(target, size)) ||
                         rename(part.c_str(), target.c_str()) == 0;
  unlink(part.c_str());
  return published;
}

}  // namespace

std::string CacheVideoByContent(fs::IBinaryStream& stream, std::string_view extension) {
  const std::int64_t size = stream.Size();
  if (size < 1) return {};
  const auto buffer = std::make_unique_for_overwrite<std::byte[]>(kPiece);
  utils::Sha1Stream digest;
  const auto addToDigest = [&](std::span<const std::byte> piece) {
    digest.Update(piece);
    return true;
  };
  if (!ForEachPiece(stream, size, buffer.get(), addToDigest)) return {};

  const stdfs::path folder = PrivateFolder();
  if (folder.empty()) return {};
  const std::string name = "zorvane-video-" + digest.Finish();
  const stdfs::path target = folder / (name + std::string(extension));
  if (IsComplete(target, size)) return target;

  const stdfs::path part = folder / PartName(name);
  if (!CopyTo(part, stream, size, buffer.get())) {
    ZLOG_ERROR("video cache: the clip could not be copied to \"%s\"", part.c_str());
    return {};
  }
  if (!Publish(part, target, size)) {
    ZLOG_ERROR("video cache: \"%s\" could not be published", target.c_str());
    return {};
  }
  return target;
}

}  // namespace zadaradud
