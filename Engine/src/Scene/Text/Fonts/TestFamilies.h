#pragma once

#include <functional>
#include <set>
#include <string>

#include "Scene/Text/Fonts/FamilyCache.h"

namespace zadaradud::testing {

// While it lives, the machine has only these families, each in a file of its own name that doesn't exist.
class OnlyFamilies {
 public:
  explicit OnlyFamilies(std::set<std::string, std::less<>> families)
      : real_(InstalledFamilies().ReplaceLookup([this, families](std::string_view family) {
          ++lookups;
          return SystemFontFace{families.contains(family) ? "/no/" + std::string(family) : ""};
        })) {}
  ~OnlyFamilies() { InstalledFamilies().ReplaceLookup(real_); }

  int lookups = 0;

 private:
  FamilyCache::Lookup real_;
};

}  // namespace zadaradud::testing
