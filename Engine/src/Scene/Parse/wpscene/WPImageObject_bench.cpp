#include "Scene/Parse/wpscene/WPImageObject.h"

#include "Scene/Parse/wpscene/AssetJson.h"
#include "Scene/Parse/wpscene/TestAssets.h"
#include "SideBySide/SideBySide.h"

using namespace zadaradud;
using nlohmann::json;

// 2,000 objects with a model and a material of their own and a shared effect, beside only parsing the same files.
SIDE_BY_SIDE("image-objects") {
  std::vector<std::pair<std::string, std::string>> files = {
      {"effects/shake.json", R"({"passes": [{"material": "materials/shake.json", "bind": [{"name": "previous"}]}]})"},
      {"materials/shake.json", R"({"passes": [{"shader": "effects/shake", "depthtest": "disabled"}]})"}};
  json objects;
  for (int id = 0; id < 2000; ++id) {
    const std::string name = "layer" + std::to_string(id) + ".json";
    files.push_back(
        {"models/" + name, json{{"material", "materials/" + name}, {"width", 512}, {"height", 512}}.dump()});
    files.push_back({"materials/" + name,
                     R"({"passes": [{"shader": "genericimage2", "blending": "translucent", "cullmode": "nocull",
                                     "depthtest": "disabled", "depthwrite": "disabled", "textures": ["layer"]}]})"});
    objects.push_back({{"id", id},
                       {"name", name},
                       {"image", "models/" + name},
                       {"origin", "960.00000 540.00000 0.00000"},
                       {"scale", "1.00000 1.00000 1.00000"},
                       {"angles", "0.00000 0.00000 0.00000"},
                       {"size", "512.00000 512.00000"},
                       {"color", "1.00000 1.00000 1.00000"},
                       {"alpha", {{"user", "alpha"}, {"value", 0.5}}},
                       {"visible", id % 2 == 0},
                       {"effects", {{{"file", "effects/shake.json"}, {"id", id}}}}});
  }
  const testing::TestAssets assets(files);
  const std::string scene = objects.dump();

  side_by_side::compare(
      [&] {
        const wpscene::AssetJsonCache cache;
        json document;
        wpscene::ParseBoundedJson(scene, document);
        for (const json& object : document) {
          wpscene::WPImageObject image;
          side_by_side::keep(image.FromJson(object, assets.vfs()));
        }
      },
      [&] {
        side_by_side::keep(json::parse(scene));
        for (const auto& file : files)
          side_by_side::keep(json::parse(std::ifstream(assets.folder() / file.first, std::ios::binary)));
      });
}
