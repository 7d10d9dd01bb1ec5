#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string>
#include <vector>

#include "Fs/VFS.h"
#include "Fs/WPPkgFs.h"
#include "SideBySide/SideBySide.h"
#include "Utils/Testing.h"

namespace {

using namespace zadaradud;

void Shell(const std::string& command) {
  if (std::system(command.c_str()) != 0) throw std::runtime_error("failed: " + command);
}

}  // namespace

// Every file of a tree of headers: out of a package through the file space, and out of an archive by tar.
SIDE_BY_SIDE("package-read") {
  const testing::LogCapture quiet;
  const testing::TemporaryFolder folder;
  const std::string root = "/usr/include/c++", package = folder.path() / "tree.pkg",
                    archive = folder.path() / "tree.tar";
  const std::string script = ZORVANE_TESTS "/pack.py";
  Shell("python3 '" + script + "' " + root + " " + package);
  Shell("tar -cf " + archive + " -C " + root + " .");
  std::vector<std::string> paths;
  for (const auto& each : std::filesystem::recursive_directory_iterator(root))
    if (each.is_regular_file()) paths.push_back("/assets/" + each.path().lexically_relative(root).string());

  side_by_side::compare(
      [&] {
        fs::VFS vfs;
        vfs.Mount("/assets", fs::WPPkgFs::CreatePkgFs(package));
        for (const std::string& path : paths) side_by_side::keep(vfs.Open(path)->ReadAllStr());
      },
      [&] { Shell("tar -xOf " + archive + " > /dev/null"); });
}
