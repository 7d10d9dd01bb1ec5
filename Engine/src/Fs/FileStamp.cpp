#include "Fs/FileStamp.h"

#include <sys/stat.h>

#include <ctime>

namespace zadaradud::fs {

bool WouldShowAnotherChange(const std::timespec& changed) {
  constexpr std::time_t kCoarsestSeconds = 2;
  return std::time(nullptr) > changed.tv_sec + kCoarsestSeconds;
}

std::string FileStamp(const std::string& hostPath) {
  struct stat file;
  if (stat(hostPath.c_str(), &file) != 0 || !S_ISREG(file.st_mode)) return {};
  // Unlike the time of the last write, this one cannot be set back by whoever copies a file.
  const std::timespec changed = file.st_ctim;
  if (!WouldShowAnotherChange(changed)) return {};
  std::string stamp;
  for (const long long part :
       {static_cast<long long>(file.st_dev), static_cast<long long>(file.st_ino), static_cast<long long>(file.st_size),
        static_cast<long long>(changed.tv_sec), static_cast<long long>(changed.tv_nsec)})
    stamp += std::to_string(part) + ' ';
  return stamp;
}

}  // namespace zadaradud::fs
