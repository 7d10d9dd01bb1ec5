// Reading the JSON documents that make up a wallpaper.
#pragma once

#include <map>
#include <nlohmann/json.hpp>
#include <string>
#include <string_view>
#include <utility>

namespace zadaradud::fs {
class VFS;
}

namespace zadaradud::wpscene {

// As ParseJson, and refuses what nests deeper than kMaxJsonDepth before any of it is parsed.
bool ParseBoundedJson(std::string_view text, nlohmann::json& out);

// Reads the document at a path below "/assets/". The log says why it can't be had.
bool ReadAssetJson(const fs::VFS& vfs, std::string_view path, nlohmann::json& out);

// The same, for who can do without the document: nobody hears of one that isn't there.
bool FindAssetJson(const fs::VFS& vfs, std::string_view path, nlohmann::json& out);

// While it lives, its thread reads each document only once. For the span of a scene's build, in which objects share
// many documents and files don't change.
class AssetJsonCache {
 public:
  AssetJsonCache();
  ~AssetJsonCache();
  AssetJsonCache(const AssetJsonCache&) = delete;
  AssetJsonCache& operator=(const AssetJsonCache&) = delete;

 private:
  friend bool ReadAssetJson(const fs::VFS& vfs, std::string_view path, nlohmann::json& out);
  friend bool FindAssetJson(const fs::VFS& vfs, std::string_view path, nlohmann::json& out);

  static bool Recall(const fs::VFS& vfs, std::string_view path, nlohmann::json& out);
  static void Remember(const fs::VFS& vfs, std::string_view path, const nlohmann::json& document);

  AssetJsonCache* const outer_;
  std::map<std::pair<const fs::VFS*, std::string>, nlohmann::json> documents_;  // only those that could be read
};

}  // namespace zadaradud::wpscene
