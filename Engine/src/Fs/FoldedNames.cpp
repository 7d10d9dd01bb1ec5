#include "Fs/FoldedNames.h"

#include <dirent.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

#include "Fs/FileStamp.h"

namespace zadaradud::fs {

std::string Folded(std::string_view name) {
  std::string folded(name);
  for (char& c : folded)
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  return folded;
}

std::string FoldedNames::Resolve(const std::string& root, std::string_view path) {
  std::string exact = root + "/";
  exact += path;
  if (access(exact.c_str(), F_OK) == 0) return exact;

  const std::lock_guard lock(mutex_);
  std::string host = root;
  while (!path.empty()) {
    const std::string_view wanted = path.substr(0, path.find('/'));
    std::string_view found = wanted;
    if (wanted != ".") {
      const Listing* listing = List(host);
      if (!listing) break;
      const auto [begin, end] = listing->names.equal_range(Folded(wanted));
      if (begin == end) break;
      const auto better = [&](const auto& a, const auto& b) {
        return (a.second == wanted) != (b.second == wanted) ? a.second == wanted : a.second < b.second;
      };
      found = std::min_element(begin, end, better)->second;
    }
    host += '/';
    host += found;
    path.remove_prefix(std::min(path.size(), wanted.size() + 1));
  }
  if (!path.empty()) (host += '/') += path;
  return host;
}

const FoldedNames::Listing* FoldedNames::List(const std::string& folder) {
  struct stat status;
  if (stat(folder.c_str(), &status) != 0 || !S_ISDIR(status.st_mode)) return nullptr;
  Listing& listing = listings_[folder];
  const std::timespec changed = status.st_mtim;
  if (listing.settled && changed.tv_sec == listing.changed.tv_sec && changed.tv_nsec == listing.changed.tv_nsec)
    return &listing;

  listing.changed = changed;
  listing.settled = WouldShowAnotherChange(changed);
  listing.names.clear();
  if (DIR* open = opendir(folder.c_str())) {
    while (const dirent* each = readdir(open)) listing.names.emplace(Folded(each->d_name), each->d_name);
    closedir(open);
  }
  return &listing;
}

}  // namespace zadaradud::fs
