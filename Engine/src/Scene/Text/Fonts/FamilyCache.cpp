#include "Scene/Text/Fonts/FamilyCache.h"

#include <filesystem>
#include <string>
#include <utility>

#include "Platform/Fonts/FontCatalogue.h"

namespace zadaradud {
namespace {

constexpr std::chrono::seconds kMissHoldsFor{30};

bool Exists(const std::string& path) {
  std::error_code error;
  return std::filesystem::exists(path, error);
}

SystemFontFace AskCatalogue(std::string_view family) {
  std::optional<fonts::InstalledFont> font = fonts::findFamilyOrStandIn(family);
  if (!font) return {};
  return {std::move(font->path), std::move(font->postScriptName)};
}

}  // namespace

SystemFontFace FamilyCache::LookUpFamily(std::string_view family, Clock::time_point now) {
  std::unique_lock lock(mutex_);
  if (const Entry* const known = Find(entries_, family)) {
    const std::string& path = known->face.path;
    if (path.empty() ? now - known->lookedUpAt < kMissHoldsFor : Exists(path)) return known->face;
  }
  const Lookup lookup = lookup_;
  lock.unlock();
  SystemFontFace face = lookup(family);
  lock.lock();
  entries_.insert_or_assign(std::string(family), Entry{face, now});
  return face;
}

FamilyCache::Lookup FamilyCache::ReplaceLookup(Lookup lookup) {
  const std::lock_guard lock(mutex_);
  entries_.clear();
  return std::exchange(lookup_, std::move(lookup));
}

FamilyCache& InstalledFamilies() {
  static FamilyCache cache(AskCatalogue);
  return cache;
}

}  // namespace zadaradud
