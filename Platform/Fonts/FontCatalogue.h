// The fonts that are installed on this machine. Any thread. The catalogue is read when it is first asked, and again
// when a family is missing and fonts have been installed or removed since.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace fonts {

struct InstalledFont {
  std::string path;
  std::string postScriptName;  // tells the faces of a collection apart
};

// The regular, upright face of the family that has this name, case aside. Never that of another family.
std::optional<InstalledFont> findFamily(std::string_view family);

// The same; a family of another system that isn't installed gives the first installed one that stands in for it.
std::optional<InstalledFont> findFamilyOrStandIn(std::string_view family);

// Of the fonts that have all these characters, the one that the system's settings prefer.
std::optional<InstalledFont> findFontWith(std::u32string_view characters);

}  // namespace fonts
