#include "Scene/Parse/wpscene/AssetJson.h"

#include <string>

#include "Fs/VFS.h"
#include "Utils/Json.h"
#include "Utils/Log.h"

namespace zadaradud::wpscene {

bool ParseBoundedJson(std::string_view text, nlohmann::json& out) {
  if (!JsonNestsWithin(text)) {
    ZLOG_ERROR("json document nests deeper than %zu levels, refusing it", kMaxJsonDepth);
    return false;
  }
  return ParseJson(text, out);
}

bool ReadAssetJson(const fs::VFS& vfs, std::string_view path, nlohmann::json& out) {
  const auto file = vfs.Open(std::string("/assets/").append(path));
  return ParseBoundedJson(file ? file->ReadAllStr() : std::string(), out);
}

}  // namespace zadaradud::wpscene
