#include "documents/Identity.h"

#include "backend/LibraryVersion.h"

namespace xlat::identity {

const std::string& compiler_identity() {
  constexpr int kRevision = 10;
  static const std::string identity = std::to_string(kRevision) + ':' + std::string(language::kLibraryVersion) + '.' +
                                      std::string(kSourcesDigest) + "-msl2.0-untransformed";
  return identity;
}

}  // namespace xlat::identity
