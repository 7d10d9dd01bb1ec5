#include "Scene/Parse/Layers/LayerObjectIndex.h"

#include <nlohmann/json.hpp>

#include "Scene/Parse/Materials/LayerTextureRef.h"

namespace zadaradud {

LayerObjectIndex BuildLayerObjectIndex(const nlohmann::json& objects) {
  LayerObjectIndex index;
  if (!objects.is_array()) return index;
  std::size_t position = 0;
  for (const nlohmann::json& object : objects) {
    const std::int32_t id = LayerIdOf(object);
    if (id == 0) continue;
    const auto found = object.find("name");
    const std::string name = found != object.end() && found->is_string() ? found->get<std::string>() : "";
    ++index.idCounts[id];
    index.entries.try_emplace(id, LayerObjectIndex::Entry{id, name, position++});
    if (!name.empty()) index.idsByName[name].push_back(id);
  }
  return index;
}

}  // namespace zadaradud
