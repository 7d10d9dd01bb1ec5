// Remembers where installed families lie, and for half a minute that one is missing. Any thread; the lookup runs
// outside the lock.
#pragma once

#include <chrono>
#include <functional>
#include <mutex>
#include <string_view>

#include "Scene/Text/Fonts/SystemFontFace.h"
#include "Utils/StringMap.h"

namespace zadaradud {

class FamilyCache {
 public:
  using Clock = std::chrono::steady_clock;
  using Lookup = std::function<SystemFontFace(std::string_view family)>;

  explicit FamilyCache(Lookup lookup) : lookup_(std::move(lookup)) {}

  SystemFontFace LookUpFamily(std::string_view family, Clock::time_point now = Clock::now());
  // Forgets the answers of the old lookup, which it gives back.
  Lookup ReplaceLookup(Lookup lookup);

 private:
  struct Entry {
    SystemFontFace face;
    Clock::time_point lookedUpAt;
  };

  std::mutex mutex_;
  Lookup lookup_;
  StringMap<Entry> entries_;
};

// That of the process, which asks the platform's catalogue.
FamilyCache& InstalledFamilies();

}  // namespace zadaradud
