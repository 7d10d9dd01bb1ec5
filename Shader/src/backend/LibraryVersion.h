// Which shader-language library the translator was built with, as a name and the versions of its two halves.
#pragma once

#include <string_view>

namespace xlat::language {

extern const std::string_view kLibraryVersion;

}  // namespace xlat::language
