#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace zadaradud::surface {

// The picture that a wallpaper brings of itself, by the path that the host plays. Empty when there is none.
std::string FindPreviewImage(const std::string& source);

// The declared picture when it can be used, else the first of the usual names. Nothing outside the folder is taken.
std::optional<std::filesystem::path> PickPreviewFile(const std::filesystem::path& folder, std::string_view declared);

}  // namespace zadaradud::surface
