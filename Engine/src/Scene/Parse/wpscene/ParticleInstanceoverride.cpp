#include "Scene/Parse/wpscene/ParticleInstanceoverride.h"

#include <cstddef>

#include "Scene/Parse/wpscene/WPObjectSchema.h"
#include "Utils/Json.h"

namespace zadaradud::wpscene {

void ParticleInstanceoverride::FromJson(const nlohmann::json& json) {
  enabled = true;
  if (!json.is_object()) return;

  const auto bind = [&](const std::string& key) {
    std::string property;
    if (ReadText(Member(json, key), "user", property)) userBindings[key] = property;
  };
  const auto read = [&](const std::string& key, auto& out) {
    bind(key);
    return GetJsonValue(json, key, out);
  };

  read("alpha", alpha);
  read("size", size);
  read("lifetime", lifetime);
  read("rate", rate);
  read("speed", speed);
  read("count", count);
  read("brightness", brightness);
  GetJsonValue(json, "id", id);

  // "colorn" counts only where "color" isn't given, but both can be driven.
  hasColor = read("color", color);
  bind("colorn");
  if (Member(json, "color").is_null()) hasColorn = GetJsonValue(json, "colorn", colorn);

  for (std::size_t i = 0; i < controlpoint.size(); ++i) {
    controlpointSet[i] = read("controlpoint" + std::to_string(i), controlpoint[i]);
    controlpointangleSet[i] = read("controlpointangle" + std::to_string(i), controlpointangle[i]);
  }
}

}  // namespace zadaradud::wpscene
