#include "Scene/Parse/Textures/LooseFile.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <system_error>

#include "Fs/CBinaryStream.h"
#include "Fs/FileStamp.h"
#include "Fs/FoldedNames.h"

namespace zadaradud {
namespace {

struct Extension {
  std::string_view text;
  bool isVideo;
  ImageType type = ImageType::None;
};

// In the order in which a name without extension tries them.
constexpr Extension kExtensions[] = {
    {".png", false, ImageType::Png},
    {".jpg", false, ImageType::Jpeg},
    {".jpeg", false, ImageType::Jpeg},
    {".jpe", false, ImageType::Jpeg},
    {".bmp", false, ImageType::Bmp},
    {".gif", false, ImageType::Gif},
    {".tga", false, ImageType::Targa},
    {".targa", false, ImageType::Targa},
    {".webp", false},
    {".mp4", true},
    {".m4v", true},
    {".mov", true},
    {".webm", true},
    {".avi", true},
    {".mkv", true},
};

// Null for what is neither a picture nor a clip.
const Extension* FindExtension(std::string_view text) {
  const auto* const found = std::ranges::find(kExtensions, fs::Folded(text), &Extension::text);
  return found == std::end(kExtensions) ? nullptr : found;
}

}  // namespace

std::string_view ExtensionOfName(std::string_view name) {
  name.remove_prefix(name.rfind('/') + 1);
  const std::size_t dot = name.rfind('.');
  return dot == std::string_view::npos || dot == 0 || name == ".." ? std::string_view() : name.substr(dot);
}

ImageType TypeOfExtension(std::string_view extension) {
  const Extension* const known = FindExtension(extension);
  return known ? known->type : ImageType::None;
}

bool HostLooseAssetIsReadable(std::string_view path) {
  if (!path.starts_with('/') || path.find('\0') != std::string_view::npos || !FindExtension(ExtensionOfName(path)))
    return false;
  const std::filesystem::path file(path);
  std::error_code ignored;
  return std::filesystem::is_regular_file(file, ignored) && std::ifstream(file).is_open();
}

std::optional<LooseFile> ResolveLooseFile(const fs::VFS* vfs, std::string_view name) {
  const std::string_view extension = ExtensionOfName(name);
  const Extension* const known = FindExtension(extension);
  if (HostLooseAssetIsReadable(name)) return LooseFile{true, std::string(name), known->isVideo};
  if (!vfs || name.empty() || (!known && !extension.empty())) return std::nullopt;

  for (const std::string_view folder : {"/assets/materials/", "/assets/"}) {
    const std::string path = std::string(folder).append(name);
    if (known) {
      if (vfs->Locate(path)) return LooseFile{false, path, known->isVideo};
      continue;
    }
    for (const Extension& each : kExtensions) {
      std::string candidate = path + std::string(each.text);
      if (vfs->Locate(candidate)) return LooseFile{false, std::move(candidate), each.isVideo};
    }
  }
  return std::nullopt;
}

std::shared_ptr<fs::IBinaryStream> OpenLooseFile(const fs::VFS* vfs, const LooseFile& file) {
  if (file.isHostPath) return fs::t_CreateCBinaryStream<fs::IBinaryStream>(file.path, "rb");
  return vfs ? vfs->Open(file.path) : nullptr;
}

std::string StampOf(const fs::VFS* vfs, const LooseFile& file) {
  if (file.isVideo) return {};
  if (file.isHostPath) return fs::FileStamp(file.path);
  return vfs ? vfs->Stamp(file.path) : std::string();
}

std::string HostPathOf(const fs::VFS* vfs, const LooseFile& file) {
  if (file.isHostPath) return file.path;
  const auto location = vfs ? vfs->Locate(file.path) : std::nullopt;
  std::string path;
  if (!location || !location->mount->fs->PhysicalPath(location->path, &path)) path.clear();
  return path;
}

}  // namespace zadaradud
