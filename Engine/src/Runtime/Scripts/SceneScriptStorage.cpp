#include "Runtime/Scripts/SceneScriptStorage.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <exception>
#include <mutex>
#include <nlohmann/json.hpp>
#include <system_error>
#include <utility>

#include "Utils/Log.h"

namespace zadaradud {
namespace {

using nlohmann::json;
using Entries = SceneScriptStorage::Entries;
using Path = std::filesystem::path;

constexpr std::size_t kCostOfAnEntry = 8;
constexpr double kSecondsBetweenWrites = 2;
// Enough to delete a full scope and fill it anew. Without a bound, keys that come and go would fill the memory.
constexpr std::size_t kMostChanges = 2 * SceneScriptStorage::kQuota / kCostOfAnEntry;

std::error_code LastError() { return {errno, std::generic_category()}; }

// Never destroyed: a scene may go while the process ends.
std::mutex& MutexFor(const Path& path) {
  static std::mutex guard;
  static auto& mutexes = *new std::map<std::string, std::mutex>;
  const std::lock_guard lock(guard);
  return mutexes[path.lexically_normal().string()];
}

std::error_code ReadFile(const Path& path, std::string& text) {
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return LastError();
  char buffer[4096];
  ssize_t count;
  while ((count = TEMP_FAILURE_RETRY(read(file, buffer, sizeof buffer))) > 0) text.append(buffer, count);
  const std::error_code error = count < 0 ? LastError() : std::error_code();
  close(file);
  return error;
}

// A full disk often shows only when the file is closed.
bool WriteFile(const Path& path, std::string_view text) {
  const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
  if (file < 0) return false;
  ssize_t count;
  while (!text.empty() && (count = TEMP_FAILURE_RETRY(write(file, text.data(), text.size()))) > 0)
    text.remove_prefix(count);
  return close(file) == 0 && text.empty();
}

// A failure shows when the file is written.
void MakePrivateFolders(const Path& folder) {
  Path made;
  for (const Path& step : folder) mkdir((made /= step).c_str(), 0700);
}

struct Document {
  Entries entries;
  bool damaged = false;
  std::error_code unreadable;  // a missing file is only empty
};

Document ReadEntries(const Path& path) {
  Document document;
  std::string text;
  if (const std::error_code error = ReadFile(path, text)) {
    if (error != std::errc::no_such_file_or_directory) document.unreadable = error;
    return document;
  }
  const json root = json::parse(text, nullptr, false);
  const auto entries = root.find("entries");
  document.damaged = entries == root.end() || !entries->is_object();
  if (document.damaged) return document;
  for (const auto& [key, value] : entries->items())
    if (value.is_string()) document.entries.emplace(key, value.get<std::string>());
  return document;
}

std::string DocumentText(const Entries& entries) {
  json root = {{"entries", json::object()}, {"version", 1}};
  for (const auto& [key, value] : entries) root["entries"][key] = value;
  return root.dump(-1, ' ', false, json::error_handler_t::replace);
}

}  // namespace

void SceneScriptStorage::Configure(const Path& folder, std::string screenKey, bool readOnly) {
  FlushNow();
  folder_ = folder;
  screenKey_ = std::move(screenKey);
  readOnly_ = readOnly;
  for (const bool global : {false, true}) {
    scopes_[global] = {};
    if (folder_.empty()) continue;
    const Path path = FileOf(global);
    const std::lock_guard lock(MutexFor(path));
    Document document = ReadEntries(path);
    if (document.damaged || document.unreadable)
      ZLOG_INFO("script storage %s cannot be read; it starts empty", path.c_str());
    Hold(global, std::move(document.entries));
  }
}

void SceneScriptStorage::Refresh() {
  for (const bool global : {false, true}) {
    if (folder_.empty() || scopes_[global].cleared) continue;
    const Path path = FileOf(global);
    const std::lock_guard lock(MutexFor(path));
    Document document = ReadEntries(path);
    if (document.damaged || document.unreadable) continue;
    KeepOwnChanges(global, document.entries);
    Hold(global, std::move(document.entries));
  }
}

void SceneScriptStorage::Hold(bool global, Entries entries) {
  StorageScope& scope = scopes_[global];
  scope.entries = std::move(entries);
  scope.bytes = 0;
  for (const auto& [key, value] : scope.entries) scope.bytes += value.size() + kCostOfAnEntry;
}

void SceneScriptStorage::KeepOwnChanges(bool global, Entries& entries) const {
  for (const std::string& key : scopes_[global].changed) {
    if (const std::optional<std::string_view> value = Get(global, key))
      entries[key] = *value;
    else
      entries.erase(key);
  }
}

Path SceneScriptStorage::FileOf(bool global) const {
  if (folder_.empty()) return {};
  return folder_ / (global ? "global.json" : "screen-" + screenKey_ + ".json");
}

std::optional<std::string_view> SceneScriptStorage::Get(bool global, std::string_view key) const {
  const Entries& entries = scopes_[global].entries;
  const auto entry = entries.find(key);
  if (entry == entries.end()) return std::nullopt;
  return entry->second;
}

bool SceneScriptStorage::Set(bool global, std::string_view key, std::string_view value) {
  StorageScope& scope = scopes_[global];
  const std::optional<std::string_view> old = Get(global, key);
  const std::size_t bytes = scope.bytes + value.size() + (old ? 0 : kCostOfAnEntry) - (old ? old->size() : 0);
  if (bytes > kQuota || key.size() > kLongestKey || (!old && scope.changed.size() >= kMostChanges)) return false;
  scope.bytes = bytes;
  scope.entries[std::string(key)] = value;
  scope.changed.emplace(key);
  return true;
}

bool SceneScriptStorage::Delete(bool global, std::string_view key) {
  StorageScope& scope = scopes_[global];
  const auto entry = scope.entries.find(key);
  if (entry == scope.entries.end()) return false;
  scope.changed.emplace(key);
  scope.bytes -= entry->second.size() + kCostOfAnEntry;
  scope.entries.erase(entry);
  return true;
}

void SceneScriptStorage::Clear(bool global) {
  StorageScope& scope = scopes_[global];
  scope.entries.clear();
  scope.changed.clear();
  scope.cleared = true;
  scope.bytes = 0;
}

void SceneScriptStorage::FlushIfDue(double runTime) {
  if (!scopes_[0].Pending() && !scopes_[1].Pending()) return;
  if (!dirtySince_) dirtySince_ = runTime;
  if (!Writes() || runTime - *dirtySince_ >= kSecondsBetweenWrites) FlushNow();
}

void SceneScriptStorage::FlushNow() {
  dirtySince_.reset();
  for (const bool global : {false, true}) {
    StorageScope& scope = scopes_[global];
    if (!scope.Pending()) continue;
    try {
      if (const std::optional<std::string> failure = Writes() ? Write(global) : std::nullopt) {
        if (!std::exchange(scope.failing, true)) ZLOG_ERROR("script storage %s", failure->c_str());
        continue;
      }
    } catch (const std::exception& e) {
      if (!std::exchange(scope.failing, true)) ZLOG_ERROR("script storage cannot be written: %s", e.what());
      continue;
    }
    scope.changed.clear();
    scope.cleared = scope.failing = false;
  }
}

std::optional<std::string> SceneScriptStorage::Write(bool global) const {
  const StorageScope& scope = scopes_[global];
  const Path path = FileOf(global);
  const std::lock_guard lock(MutexFor(path));

  Document document = scope.cleared ? Document() : ReadEntries(path);
  if (document.unreadable) return path.string() + " cannot be read: " + document.unreadable.message();
  if (scope.cleared || document.damaged) document.entries = scope.entries;
  KeepOwnChanges(global, document.entries);

  MakePrivateFolders(folder_);
  const Path temporary = path.string() + ".tmp." + std::to_string(getpid());
  std::optional<std::string> failure;
  if (!WriteFile(temporary, DocumentText(document.entries)))
    failure = temporary.string() + " cannot be written";
  else if (rename(temporary.c_str(), path.c_str()) != 0)
    failure = path.string() + " cannot be replaced: " + LastError().message();
  if (failure) unlink(temporary.c_str());
  return failure;
}

}  // namespace zadaradud
