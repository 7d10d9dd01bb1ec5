// The file space of one scene: folders and packages, mounted over one another at virtual folders such as "/assets".
//
// It is mounted by the thread that loads the scene and only read from then on; it takes no lock.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Fs/Fs.h"
#include "Fs/IBinaryStream.h"

namespace zadaradud::fs {

class VFS {
 public:
  struct MountedFs {
    std::string name;  // "cache" marks the folder for shader programs; the others have none
    std::string mountPoint;
    std::unique_ptr<Fs> fs;
  };

  struct Location {
    const MountedFs* mount;
    std::string path;  // inside the mount
  };

  // A later mount hides the same files of an earlier one. The mount point begins with "/" and doesn't end with it.
  bool Mount(std::string_view mountPoint, std::unique_ptr<Fs> fs, std::string_view name = {});

  // Where a file lies, if any mount has it. Asks quietly, unlike Open.
  std::optional<Location> Locate(std::string_view path) const;

  // Equal as long as the file is the same, with the same content (FileStamp.h); empty when nobody can tell.
  std::string Stamp(std::string_view path) const;

  // Null when no mount has the file: that is logged, and told to this thread's t_missing_file_observer.
  std::shared_ptr<IBinaryStream> Open(std::string_view path) const;

  // Makes or empties a file where it lies already, else in the newest mount that covers the path.
  std::shared_ptr<IBinaryStreamW> OpenW(std::string_view path) const;

  // Within one mount. When it fails, the file `from` is gone, so that no half-written one stays behind.
  bool Rename(std::string_view from, std::string_view to) const;

  const std::vector<MountedFs>& mounts() const { return mounts_; }

 private:
  std::vector<MountedFs> mounts_;
};

// Set for the span of a scene's parse, to learn which files the scene asked for in vain; null otherwise.
using MissingFileObserver = std::function<void(std::string_view path)>;
inline thread_local constinit const MissingFileObserver* t_missing_file_observer = nullptr;

// Where assets that come with the engine itself would be mounted; there are none.
bool InstallVirtualAssets(VFS& vfs);

}  // namespace zadaradud::fs
