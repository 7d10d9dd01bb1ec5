// Reading the JSON documents that make up a wallpaper.
#pragma once

#include <nlohmann/json_fwd.hpp>
#include <string_view>

namespace zadaradud::fs {
class VFS;
}

namespace zadaradud::wpscene {

// As ParseJson, and refuses what nests deeper than kMaxJsonDepth before any of it is parsed.
bool ParseBoundedJson(std::string_view text, nlohmann::json& out);

// Reads the document at a path below "/assets/". The log says why it can't be had.
bool ReadAssetJson(const fs::VFS& vfs, std::string_view path, nlohmann::json& out);

}  // namespace zadaradud::wpscene
