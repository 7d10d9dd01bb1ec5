// The text of a wallpaper's project file.
#pragma once

#include <optional>
#include <string>

namespace zadaradud {

// Nothing when the file can't be opened or read.
std::optional<std::string> ReadProjectFile(const std::string& path);

}  // namespace zadaradud
