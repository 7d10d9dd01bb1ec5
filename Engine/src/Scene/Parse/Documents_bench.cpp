#include <fstream>
#include <nlohmann/json.hpp>

#include "Scene/Parse/TestWallpaper.h"
#include "SideBySide/SideBySide.h"
#include "Utils/Testing.h"

namespace {

using nlohmann::json;
using namespace zadaradud;

// A scene of 2,000 objects becomes a Scene; theirs only parses the same files.
SIDE_BY_SIDE("documents") {
  const std::string folder = ZORVANE_TESTS "/Fixtures/garden";
  json scene = json::parse(testing::ReadFile(folder + "/scene.json"));
  const json authored = scene["objects"];
  json& objects = scene["objects"] = json::array();
  for (int id = 1; id <= 2000; ++id) {
    json object = authored[static_cast<std::size_t>(id) % 4 == 0 ? 2 : 1];  // a bare node, or a picture
    object["id"] = id;
    object["name"] = "Layer " + std::to_string(id);
    object["parent"] = id / 4;
    objects.push_back(std::move(object));
  }
  const std::string document = scene.dump(1, '\t');

  const testing::LogCapture quiet;
  const testing::TemporaryFolder programs;
  testing::TestWallpaper wallpaper(folder);
  wallpaper.vfs.Mount("/cache", fs::CreatePhysicalFs(programs.path().string(), true), "cache");
  side_by_side::compare([&] { side_by_side::keep(wallpaper.Parse(document)); },
                        [&] {
                          side_by_side::keep(json::parse(document));
                          for (const json& object : objects) {
                            if (!object.contains("image")) continue;
                            side_by_side::keep(json::parse(testing::ReadFile(folder + "/models/leaf.json")));
                            side_by_side::keep(json::parse(testing::ReadFile(folder + "/materials/leaf.json")));
                          }
                        });
}

}  // namespace
