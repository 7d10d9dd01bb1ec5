#include "Fs/VFS.h"

#include <utility>

#include "Utils/Log.h"

namespace zadaradud::fs {
namespace {

// The part of `path` below the mount point, with its leading "/"; empty when the mount doesn't cover it.
std::string_view Below(const VFS::MountedFs& mount, std::string_view path) {
  const std::string_view point = mount.mountPoint;
  if (path.size() <= point.size() || !path.starts_with(point) || path[point.size()] != '/') return {};
  return path.substr(point.size());
}

const VFS::MountedFs* NewestCovering(const std::vector<VFS::MountedFs>& mounts, std::string_view path) {
  for (auto mount = mounts.rbegin(); mount != mounts.rend(); ++mount)
    if (!Below(*mount, path).empty()) return &*mount;
  return nullptr;
}

}  // namespace

bool VFS::Mount(std::string_view mountPoint, std::unique_ptr<Fs> fs, std::string_view name) {
  if (!mountPoint.starts_with('/') || mountPoint.ends_with('/')) {
    ZLOG_ERROR("\"%.*s\" is not a valid mount point", static_cast<int>(mountPoint.size()), mountPoint.data());
    return false;
  }
  if (!fs) {
    ZLOG_ERROR("can't mount a null file system at \"%.*s\"", static_cast<int>(mountPoint.size()), mountPoint.data());
    return false;
  }
  mounts_.push_back({std::string(name), std::string(mountPoint), std::move(fs)});
  return true;
}

std::optional<VFS::Location> VFS::Locate(std::string_view path) const {
  for (auto mount = mounts_.rbegin(); mount != mounts_.rend(); ++mount) {
    const std::string_view inside = Below(*mount, path);
    if (!inside.empty() && mount->fs->Contains(inside)) return Location{&*mount, std::string(inside)};
  }
  return std::nullopt;
}

std::string VFS::Stamp(std::string_view path) const {
  const auto location = Locate(path);
  return location ? location->mount->fs->Stamp(location->path) : std::string();
}

std::shared_ptr<IBinaryStream> VFS::Open(std::string_view path) const {
  if (const auto location = Locate(path)) return location->mount->fs->Open(location->path);
  ZLOG_ERROR("not found \"%.*s\" in any mounted file system", static_cast<int>(path.size()), path.data());
  if (t_missing_file_observer) (*t_missing_file_observer)(path);
  return nullptr;
}

std::shared_ptr<IBinaryStreamW> VFS::OpenW(std::string_view path) const {
  if (const auto location = Locate(path)) return location->mount->fs->OpenW(location->path);
  if (const MountedFs* mount = NewestCovering(mounts_, path)) return mount->fs->OpenW(Below(*mount, path));
  ZLOG_ERROR("no mounted file system covers \"%.*s\" for writing", static_cast<int>(path.size()), path.data());
  return nullptr;
}

bool VFS::Rename(std::string_view from, std::string_view to) const {
  const MountedFs* mount = NewestCovering(mounts_, to);
  if (!mount || Below(*mount, from).empty()) return false;
  return mount->fs->Rename(Below(*mount, from), Below(*mount, to));
}

bool InstallVirtualAssets(VFS&) { return true; }

}  // namespace zadaradud::fs
