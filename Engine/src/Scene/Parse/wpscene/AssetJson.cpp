#include "Scene/Parse/wpscene/AssetJson.h"

#include <string>

#include "Fs/VFS.h"
#include "Utils/Json.h"
#include "Utils/Log.h"

namespace zadaradud::wpscene {
namespace {

thread_local AssetJsonCache* t_cache = nullptr;

}  // namespace

AssetJsonCache::AssetJsonCache() : outer_(std::exchange(t_cache, this)) {}
AssetJsonCache::~AssetJsonCache() { t_cache = outer_; }

bool ParseBoundedJson(std::string_view text, nlohmann::json& out) {
  if (!JsonNestsWithin(text)) {
    ZLOG_ERROR("json document nests deeper than %zu levels, refusing it", kMaxJsonDepth);
    return false;
  }
  return ParseJson(text, out);
}

bool ReadAssetJson(const fs::VFS& vfs, std::string_view path, nlohmann::json& out) {
  const std::pair key(&vfs, std::string(path));
  if (t_cache) {
    if (const auto known = t_cache->documents_.find(key); known != t_cache->documents_.end()) {
      out = known->second;
      return true;
    }
  }
  const auto file = vfs.Open(std::string("/assets/").append(path));
  if (!ParseBoundedJson(file ? file->ReadAllStr() : std::string(), out)) return false;
  if (t_cache) t_cache->documents_.emplace(key, out);
  return true;
}

}  // namespace zadaradud::wpscene
