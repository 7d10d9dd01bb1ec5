// The shader files of a wallpaper, as text. While one is built, each file is read once, however many materials name it.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace zadaradud {

namespace fs {
class VFS;
}

// Nothing, and no word in the log, when there is no such file.
std::optional<std::string> ReadShaderText(const fs::VFS& vfs, std::string_view path);

}  // namespace zadaradud
