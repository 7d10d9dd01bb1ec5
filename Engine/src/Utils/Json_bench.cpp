#include "Utils/Json.h"

#include "SideBySide/SideBySide.h"

using nlohmann::json;

// A scene document of some megabytes.
SIDE_BY_SIDE("json") {
  json scene = {{"version", 3}, {"general", {{"ambientcolor", "0.3 0.3 0.3"}, {"bloom", true}}}};
  for (int id = 0; id < 6000; ++id)
    scene["objects"].push_back({{"id", id},
                                {"name", "layer \"" + std::to_string(id) + "\""},
                                {"image", "models/layer_" + std::to_string(id) + ".json"},
                                {"origin", "960.00000 540.00000 0.00000"},
                                {"alpha", {{"user", "alpha"}, {"value", id / 7.0}}},
                                {"visible", id % 2 == 0},
                                {"scale", {1.5, 0.25 * id, 1}},
                                {"effects", json::array({{{"file", "effects/shake/effect.json"}, {"id", 7 * id}}})}});
  const std::string text = scene.dump(2);

  side_by_side::compare(
      [&] {
        json out;
        zadaradud::ParseJson(text, out);
        side_by_side::keep(out);
      },
      [&] { side_by_side::keep(json::parse(text)); });
}
