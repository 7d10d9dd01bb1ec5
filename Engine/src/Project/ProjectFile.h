// The text and the JSON of a wallpaper's project file, strictly read.
#pragma once

#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <string>
#include <string_view>

namespace zadaradud {

// Nothing when the file can't be opened or read.
std::optional<std::string> ReadProjectFile(const std::string& path);

// True with the document in `out`, else false with what is wrong with the text in `error`.
bool ParseProjectDocument(std::string_view text, nlohmann::json& out, std::string& error);

}  // namespace zadaradud
