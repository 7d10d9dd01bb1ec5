// The small values that scripts keep from one run to the next: in memory, and in two JSON documents in a folder that
// the host names. Without a folder they last as long as the scene.
//
// Changes are written at most every two seconds, and merged into what the document holds by then, so scenes that share
// a folder keep each other's keys. A document is replaced whole or not at all; what could not be written is tried
// again.
#pragma once

#include <cstddef>
#include <filesystem>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "Scripting/IScriptEngine.h"

namespace zadaradud {

class SceneScriptStorage final : public ISceneScriptStorage {
 public:
  using Entries = std::map<std::string, std::string, std::less<>>;

  static constexpr std::size_t kQuota = 100'000;  // of a scope: each value counts with its length and 8 more
  static constexpr std::size_t kLongestKey = 4096;

  ~SceneScriptStorage() override { FlushNow(); }

  void Configure(const std::filesystem::path& folder, std::string screenKey, bool readOnly) override;
  std::filesystem::path FileOf(bool global) const;  // empty without a folder
  void Refresh() override;

  std::optional<std::string_view> Get(bool global, std::string_view key) const override;
  bool Set(bool global, std::string_view key, std::string_view value) override;
  bool Delete(bool global, std::string_view key) override;
  void Clear(bool global) override;

  void FlushIfDue(double runTime) override;
  void FlushNow() override;  // never throws

 private:
  struct StorageScope {
    Entries entries;
    std::set<std::string, std::less<>> changed;  // set or deleted since the last write
    bool cleared = false;
    std::size_t bytes = 0;
    bool failing = false;  // the last write did, and the log knows

    bool Pending() const { return cleared || !changed.empty(); }
  };

  bool Writes() const { return !readOnly_ && !folder_.empty(); }
  void Hold(bool global, Entries entries);
  void KeepOwnChanges(bool global, Entries& entries) const;  // over what a document holds
  std::optional<std::string> Write(bool global) const;       // gives why it failed

  std::filesystem::path folder_;
  std::string screenKey_;
  bool readOnly_ = false;
  StorageScope scopes_[2];            // of the screen, and the global one
  std::optional<double> dirtySince_;  // the run time at which a tick first saw changes
};

}  // namespace zadaradud
