#pragma once

#include <cstddef>
#include <cstdint>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <unordered_map>
#include <vector>

#include "Utils/StringMap.h"

namespace zadaradud {

// The objects of a scene's document by id and by name, for textures that name a layer.
struct LayerObjectIndex {
  struct Entry {
    std::int32_t id = 0;
    std::string name;
    std::size_t position = 0;  // among the objects
  };

  std::unordered_map<std::int32_t, Entry> entries;  // the first object of each id
  std::unordered_map<std::int32_t, std::size_t> idCounts;
  StringMap<std::vector<std::int32_t>> idsByName;
};

// Objects without a whole, non-zero id are left out.
LayerObjectIndex BuildLayerObjectIndex(const nlohmann::json& objects);

}  // namespace zadaradud
