// Finds files whose names differ from the wanted ones in letter case only: wallpapers were made where that is the same.
#pragma once

#include <ctime>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>

namespace zadaradud::fs {

// "A" to "Z" in lower case, every other byte as it is.
std::string Folded(std::string_view name);

// Remembers the listings of the folders that it had to search. Any thread.
class FoldedNames {
 public:
  // The host path of `path` ("a/b.json") below `root`. Each component is taken as written where it exists, else the
  // first that differs in case only; from the first that doesn't exist at all, the rest stays as written.
  std::string Resolve(const std::string& root, std::string_view path);

 private:
  struct Listing {
    std::timespec changed{};
    bool settled = false;  // when it was read, the folder had not changed for a while
    std::unordered_multimap<std::string, std::string> names;  // by folded name
  };
  const Listing* List(const std::string& folder);

  std::mutex mutex_;
  std::unordered_map<std::string, Listing> listings_;
};

}  // namespace zadaradud::fs
