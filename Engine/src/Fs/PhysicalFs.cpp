#include "Fs/PhysicalFs.h"

#include <filesystem>
#include <system_error>

#include "Fs/CBinaryStream.h"
#include "Fs/FileStamp.h"
#include "Utils/Log.h"

namespace zadaradud::fs {

std::optional<std::string> PhysicalFs::HostPath(std::string_view path) const {
  if (path.size() < 2 || path.front() != '/' || path.find('\0') != std::string_view::npos) return std::nullopt;
  path.remove_prefix(1);
  for (std::size_t begin = 0; begin <= path.size();) {
    const std::size_t end = std::min(path.find('/', begin), path.size());
    const std::string_view component = path.substr(begin, end - begin);
    if (component.empty() || component == "..") return std::nullopt;
    begin = end + 1;
  }
  return names_.Resolve(root_, path);
}

bool PhysicalFs::Contains(std::string_view path) const {
  const auto host = HostPath(path);
  std::error_code error;
  return host && std::filesystem::is_regular_file(*host, error);
}

std::shared_ptr<IBinaryStream> PhysicalFs::Open(std::string_view path) {
  const auto host = HostPath(path);
  return host ? t_CreateCBinaryStream<IBinaryStream>(*host, "rb") : nullptr;
}

std::shared_ptr<IBinaryStreamW> PhysicalFs::OpenW(std::string_view path) {
  const auto host = HostPath(path);
  if (!host) return nullptr;
  std::error_code error;
  std::filesystem::create_directories(std::filesystem::path(*host).parent_path(), error);
  if (error) {
    ZLOG_ERROR("can't create the folder of \"%s\": %s", host->c_str(), error.message().c_str());
    return nullptr;
  }
  return t_CreateCBinaryStream<IBinaryStreamW>(*host, "wb+");
}

bool PhysicalFs::Rename(std::string_view from, std::string_view to) {
  const auto source = HostPath(from), target = HostPath(to);
  if (!source || !target) return false;
  std::error_code error, ignored;
  std::filesystem::rename(*source, *target, error);
  if (error) std::filesystem::remove(*source, ignored);
  return !error;
}

std::string PhysicalFs::Stamp(std::string_view path) const {
  const auto host = HostPath(path);
  return host ? FileStamp(*host) : std::string();
}

bool PhysicalFs::PhysicalPath(std::string_view path, std::string* out) const {
  if (!out || !Contains(path)) return false;
  *out = *HostPath(path);
  return true;
}

std::unique_ptr<PhysicalFs> CreatePhysicalFs(std::string_view root, bool create) {
  const std::string folder(root);
  std::error_code error;
  const auto status = std::filesystem::status(folder, error);
  if (std::filesystem::exists(status)) {
    if (std::filesystem::is_directory(status)) return std::make_unique<PhysicalFs>(folder);
    ZLOG_ERROR("\"%s\" is not a folder", folder.c_str());
    return nullptr;
  }
  if (!create) {
    ZLOG_ERROR("\"%s\" not exists", folder.c_str());
    return nullptr;
  }
  std::filesystem::create_directories(folder, error);
  if (error || !std::filesystem::is_directory(folder, error)) {
    ZLOG_ERROR("mkdir \"%s\" failed", folder.c_str());
    return nullptr;
  }
  return std::make_unique<PhysicalFs>(folder);
}

}  // namespace zadaradud::fs
