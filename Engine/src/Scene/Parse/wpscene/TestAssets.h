// A file space for tests of the readers: the given files lie below "/assets/".
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Fs/PhysicalFs.h"
#include "Fs/VFS.h"
#include "Utils/Testing.h"

namespace zadaradud::testing {

class TestAssets {
 public:
  explicit TestAssets(const std::vector<std::pair<std::string, std::string>>& files = {}) {
    for (const auto& [name, content] : files) Write(name, content);
    vfs_.Mount("/assets", fs::CreatePhysicalFs(folder_.path().string(), false));
  }

  void Write(std::string_view name, std::string_view content) { folder_.Write(name, content); }

  const fs::VFS& vfs() const { return vfs_; }
  const std::filesystem::path& folder() const { return folder_.path(); }

 private:
  TemporaryFolder folder_;
  fs::VFS vfs_;
};

}  // namespace zadaradud::testing
