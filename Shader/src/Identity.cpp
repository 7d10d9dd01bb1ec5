#include "Identity.h"

#include "backend/LibraryVersion.h"

namespace xlat::identity {

std::string build_identity(int revision, std::string_view library, std::string_view language_version,
                           std::string_view mode) {
  return std::to_string(revision) + ':' + std::string(library) + "-msl" + std::string(language_version) + '-' +
         std::string(mode);
}

const std::string& compiler_identity() {
  static const std::string identity = build_identity(kRevision, language::kLibraryVersion, "2.0", "untransformed");
  return identity;
}

}  // namespace xlat::identity
