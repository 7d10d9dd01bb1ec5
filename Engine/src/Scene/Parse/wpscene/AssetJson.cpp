#include "Scene/Parse/wpscene/AssetJson.h"

#include <string>

#include "Fs/VFS.h"
#include "Utils/Json.h"
#include "Utils/Log.h"

namespace zadaradud::wpscene {
namespace {

thread_local AssetJsonCache* t_cache = nullptr;

std::string AssetPath(std::string_view path) { return std::string("/assets/").append(path); }

}  // namespace

AssetJsonCache::AssetJsonCache() : outer_(std::exchange(t_cache, this)) {}
AssetJsonCache::~AssetJsonCache() { t_cache = outer_; }

bool AssetJsonCache::Recall(const fs::VFS& vfs, std::string_view path, nlohmann::json& out) {
  if (!t_cache) return false;
  const auto known = t_cache->documents_.find({&vfs, std::string(path)});
  if (known == t_cache->documents_.end()) return false;
  out = known->second;
  return true;
}

void AssetJsonCache::Remember(const fs::VFS& vfs, std::string_view path, const nlohmann::json& document) {
  if (t_cache) t_cache->documents_.emplace(std::pair(&vfs, std::string(path)), document);
}

bool ParseBoundedJson(std::string_view text, nlohmann::json& out) {
  if (!JsonNestsWithin(text)) {
    ZLOG_ERROR("json document nests deeper than %zu levels, refusing it", kMaxJsonDepth);
    return false;
  }
  return ParseJson(text, out);
}

bool ReadAssetJson(const fs::VFS& vfs, std::string_view path, nlohmann::json& out) {
  if (AssetJsonCache::Recall(vfs, path, out)) return true;
  const auto file = vfs.Open(AssetPath(path));
  if (!file || !ParseBoundedJson(file->ReadAllStr(), out)) return false;
  AssetJsonCache::Remember(vfs, path, out);
  return true;
}

bool FindAssetJson(const fs::VFS& vfs, std::string_view path, nlohmann::json& out) {
  return AssetJsonCache::Recall(vfs, path, out) || (vfs.Locate(AssetPath(path)) && ReadAssetJson(vfs, path, out));
}

}  // namespace zadaradud::wpscene
