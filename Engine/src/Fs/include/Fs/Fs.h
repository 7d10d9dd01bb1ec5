// What can be mounted into the file space of a scene: a folder (PhysicalFs) or a package (WPPkgFs).
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "Fs/IBinaryStream.h"

namespace zadaradud::fs {

// Paths are relative to the mount point and still begin with "/".
class Fs {
 public:
  Fs() = default;
  Fs(const Fs&) = delete;
  Fs& operator=(const Fs&) = delete;
  virtual ~Fs() = default;

  virtual bool Contains(std::string_view path) const = 0;
  virtual std::shared_ptr<IBinaryStream> Open(std::string_view path) = 0;    // null on failure
  virtual std::shared_ptr<IBinaryStreamW> OpenW(std::string_view path) = 0;  // null on failure
  virtual bool Rename(std::string_view /*from*/, std::string_view /*to*/) { return false; }
  // Equal as long as the file's content is (FileStamp.h); empty when nobody can tell.
  virtual std::string Stamp(std::string_view /*path*/) const { return {}; }
  // The file's path on the host, where it has one.
  virtual bool PhysicalPath(std::string_view /*path*/, std::string* /*out*/) const { return false; }
};

}  // namespace zadaradud::fs
