#include "Scene/Text/Fonts/FaceCache.h"

#include <sys/stat.h>

#include <algorithm>
#include <utility>

namespace zadaradud {
namespace {

// Empty for a file that isn't there.
std::string StampOf(const std::string& path) {
  struct stat file {};
  if (stat(path.c_str(), &file) != 0) return {};
  return std::to_string(file.st_size) + "@" + std::to_string(file.st_mtim.tv_sec) + "." +
         std::to_string(file.st_mtim.tv_nsec);
}

std::pair<std::shared_ptr<FontFace>, long> OpenNamed(const std::string& path, const std::string& faceName) {
  const std::shared_ptr<FontFace> first = FontFace::OfFile(path, 0);
  if (!first || faceName.empty() || first->PostScriptName() == faceName) return {first, 0};
  for (long index = 1; index < first->FacesInFile(); ++index)
    if (auto face = FontFace::OfFile(path, index); face && face->PostScriptName() == faceName) return {face, index};
  return {first, 0};
}

// Null when the list has no such entry.
template <class Entry, class Matches>
Entry* MoveToFront(std::list<Entry>& entries, const Matches& matches) {
  const auto found = std::ranges::find_if(entries, matches);
  if (found == entries.end()) return nullptr;
  entries.splice(entries.begin(), entries, found);
  return &entries.front();
}

template <class Entry>
Entry& AddInFront(std::list<Entry>& entries, Entry entry) {
  if (entries.size() >= FaceCache::kMostFaces) entries.pop_back();
  return entries.emplace_front(std::move(entry));
}

}  // namespace

NamedFace FaceCache::Acquire(const std::string& path, const std::string& faceName) {
  if (path.empty()) return {};
  Entry* entry = MoveToFront(entries_, [&](const Entry& e) {
    return e.path == path && std::ranges::find(e.faceNames, faceName) != e.faceNames.end();
  });
  if (entry) return entry->named;

  const std::string stamp = StampOf(path);
  const auto [face, index] = OpenNamed(path, faceName);
  if (!face) return {};
  entry = MoveToFront(entries_, [&, index = index](const Entry& e) { return e.path == path && e.faceIndex == index; });
  if (!entry)
    entry = &AddInFront(entries_, {path, index, stamp, {}, {face, path + "#" + std::to_string(index) + "#" + stamp}});
  entry->faceNames.push_back(faceName);
  return entry->named;
}

NamedFace FaceCache::Acquire(const SharedFontData& data) {
  if (!data) return {};
  if (const NamedFace* const known =
          MoveToFront(inMemory_, [&](const NamedFace& open) { return open.face->data().serial() == data.serial(); }))
    return *known;
  std::shared_ptr<FontFace> face = FontFace::OfBytes(data);
  if (!face) return {};
  return AddInFront(inMemory_, {std::move(face), "mem:" + std::to_string(data.serial())});
}

void FaceCache::Purge() {
  entries_.remove_if([](const Entry& entry) { return StampOf(entry.path) != entry.stamp; });
  inMemory_.remove_if([](const NamedFace& open) { return !open.face->data().HasOtherHolders(); });
}

FaceCache& SharedFaces() {
  static FaceCache cache;
  return cache;
}

}  // namespace zadaradud
