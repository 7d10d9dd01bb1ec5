// What tests of the engine share.
#pragma once

#include <stdlib.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <mutex>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Utils/Log.h"

namespace zadaradud::testing {

// Takes the log's lines while it lives, as "0 message" or "1 message". One at a time.
class LogCapture {
 public:
  LogCapture() {
    Take();
    SetZadaradudLogCallback([](int level, const char*, int, const char* message) {
      const std::lock_guard lock(mutex_);
      lines_.push_back(std::to_string(level) + " " + message);
    });
  }
  ~LogCapture() { SetZadaradudLogCallback(nullptr); }

  // The lines since the last call.
  std::vector<std::string> Take() {
    const std::lock_guard lock(mutex_);
    return std::exchange(lines_, {});
  }

 private:
  static inline std::mutex mutex_;
  static inline std::vector<std::string> lines_;
};

// How long a test waits for what should come. A person hears of a fault soon; a whole ./check, which keeps the machine
// busy, says more in PATIENCE.
inline std::chrono::seconds Patience() {
  const char* seconds = std::getenv("PATIENCE");
  return std::chrono::seconds(seconds ? std::atoi(seconds) : 20);
}

// A folder of its own, gone with the test.
class TemporaryFolder {
 public:
  TemporaryFolder() {
    std::string pattern = std::filesystem::temp_directory_path() / "zorvane-XXXXXX";
    path_ = mkdtemp(pattern.data());
  }
  ~TemporaryFolder() {
    std::error_code ignored;
    std::filesystem::remove_all(path_, ignored);
  }
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;

  const std::filesystem::path& path() const { return path_; }

  // Writes a file, with the folders that it needs, and returns its host path.
  std::string Write(std::string_view name, std::string_view content) const {
    const std::filesystem::path file = path_ / name;
    std::filesystem::create_directories(file.parent_path());
    std::filesystem::remove(file);  // a disk may take its time to overwrite one
    std::ofstream(file, std::ios::binary).write(content.data(), static_cast<std::streamsize>(content.size()));
    return file;
  }

 private:
  std::filesystem::path path_;
};

inline std::string ReadFile(const std::filesystem::path& file) {
  std::ifstream stream(file, std::ios::binary);
  return {std::istreambuf_iterator<char>(stream), {}};
}

}  // namespace zadaradud::testing
