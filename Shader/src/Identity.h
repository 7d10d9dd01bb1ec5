// Names the build of the translator. Raise the revision with every change that makes other programs of the same
// request: the host keeps translated programs for as long as this text stays the same.
#pragma once

#include <string>
#include <string_view>

namespace xlat::identity {

constexpr int kRevision = 10;

std::string build_identity(int revision, std::string_view library, std::string_view language_version,
                           std::string_view mode);

const std::string& compiler_identity();

}  // namespace xlat::identity
