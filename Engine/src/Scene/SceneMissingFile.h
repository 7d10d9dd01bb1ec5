#pragma once

#include <cstdint>
#include <string>

namespace zadaradud {

// A file that a scene asked for in vain while it was built.
struct SceneMissingFile {
  std::string layer;          // the layer that asked
  std::int32_t objectId = 0;  // of that layer
  std::string path;           // below "/assets/"
};

}  // namespace zadaradud
