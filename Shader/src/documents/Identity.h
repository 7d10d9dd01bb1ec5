// Names the build of the translator. The host keeps translated programs for as long as this text stays the same, so it
// changes with the sources of the translator and with the library that it was built with.
#pragma once

#include <string>
#include <string_view>

namespace xlat::identity {

extern const std::string_view kSourcesDigest;  // the build writes it

const std::string& compiler_identity();

}  // namespace xlat::identity
