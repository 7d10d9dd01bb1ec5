// Pictures and clips that lie beside a scene as ordinary files, or anywhere on the host where the user chose them.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "Fs/VFS.h"
#include "Scene/Image.h"

namespace zadaradud {

struct LooseFile {
  bool isHostPath = false;  // otherwise a path of the scene's file space
  std::string path;
  bool isVideo = false;
};

// Where the texture of that name lies. A name without extension finds the first file with any known one.
std::optional<LooseFile> ResolveLooseFile(const fs::VFS* vfs, std::string_view name);

// Whether a path that the user chose can be shown: absolute, a file, readable, and a picture or clip by its name.
bool HostLooseAssetIsReadable(std::string_view path);

// Null when it can't be opened.
std::shared_ptr<fs::IBinaryStream> OpenLooseFile(const fs::VFS* vfs, const LooseFile& file);

// Equal as long as the picture is (FileStamp.h). Empty when nobody can tell, and for clips.
std::string StampOf(const fs::VFS* vfs, const LooseFile& file);

// Empty for a file inside a package.
std::string HostPathOf(const fs::VFS* vfs, const LooseFile& file);

// With its dot; empty when there is none.
std::string_view ExtensionOfName(std::string_view name);
ImageType TypeOfExtension(std::string_view extension);

}  // namespace zadaradud
