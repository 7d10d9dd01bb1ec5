// A wallpaper of texts in a folder of its own, on a canvas of 320 by 180. It has the effect "effects/negative.json",
// "effects/halved.json", which goes through a buffer of half the size, and the font "fonts/own.otf".
#pragma once

#include <filesystem>
#include <nlohmann/json.hpp>
#include <string>

#include "Scene/Text/TestFonts.h"
#include "Utils/Testing.h"

namespace zadaradud::testing {

class TextWallpaper {
 public:
  using Json = nlohmann::json;

  // Objects get their place as id, from 1, and stand in the middle at 8 points unless they say otherwise.
  explicit TextWallpaper(Json objects, const Json& properties = Json::object(), const Json& general = Json::object()) {
    std::filesystem::copy(ZORVANE_TESTS "/../Examples/still-water", folder.path(),
                          std::filesystem::copy_options::recursive);
    folder.Write("fonts/own.otf", FontBytes("Comic Neue"));
    folder.Write("effects/halved.json", R"({"fbos": [{"name": "half", "scale": 2, "format": "rgba8888"}], "passes": [
        {"material": "materials/effects/negative.json", "target": "half"},
        {"material": "materials/effects/negative.json", "bind": [{"name": "half", "index": 0}]}]})");
    if (objects.is_object()) objects = Json::array({objects});
    int id = 0;
    for (Json& object : objects) {
      object.emplace("id", ++id);
      object.emplace("origin", "160 90 0");
      object.emplace("pointsize", 8);
    }
    Json scene = {{"camera", {{"eye", "0 0 0"}, {"center", "0 0 -1"}, {"up", "0 1 0"}}},
                  {"general",
                   {{"clearcolor", "0.2 0.2 0.4"},
                    {"bloom", false},
                    {"orthogonalprojection", {{"width", 320}, {"height", 180}}}}},
                  {"objects", objects}};
    scene["general"].update(general);
    folder.Write("scene.json", scene.dump());
    project =
        folder.Write("project.json",
                     Json{{"type", "scene"}, {"file", "scene.json"}, {"general", {{"properties", properties}}}}.dump());
  }

  const TemporaryFolder folder;
  std::string project;
};

}  // namespace zadaradud::testing
