// Brings bloom and the camera's fade in line with the general settings while the scene runs. Asked whenever a scene in
// high dynamic range gets new targets, so it builds nothing, and logs nothing, unless something must change.
#pragma once

#include <cstdint>
#include <memory>

#include "Scene/Parse/LazyParseContext.h"

namespace zadaradud {

struct BloomBindings;

struct SceneGeneralFactory {
  LazyBuildSource source;
  std::shared_ptr<BloomBindings> bindings;  // may be null
  bool documentHadObjects = false;

  // True when the scene's post-processing changed. A bloom that can't be built leaves the one before in place.
  bool operator()(std::uint32_t changes) const;
};

}  // namespace zadaradud
