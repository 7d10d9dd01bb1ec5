#include "Tests/Layers/Sketch.h"

#include <filesystem>
#include <nlohmann/json.hpp>

namespace wallpapers {

using nlohmann::json;

Sketch::Sketch(std::string_view objects, std::string_view general, const std::string& script) {
  std::filesystem::copy(ZORVANE_FIXTURES "/sketch", folder_.path() / "wallpaper",
                        std::filesystem::copy_options::recursive);
  json scene = json::parse(R"({"camera": {"center": "0 0 -1", "eye": "0 0 0", "up": "0 1 0"}, "general": {
    "orthogonalprojection": {"width": 160, "height": 90}, "clearcolor": "0.1 0.1 0.3", "bloom": false}})");
  scene["general"].update(json::parse(general));
  scene["objects"] = json::parse(objects);
  if (!script.empty())
    scene["objects"].push_back({{"id", 99}, {"name", "script"}, {"visible", {{"value", true}, {"script", script}}}});
  write("scene.json", scene.dump());
}

std::string inTurn(const std::vector<std::string>& steps) {
  std::string script = "const layer = name => thisScene.getLayer(name);\nconst steps = [null, null";
  for (const std::string& step : steps) script += ",\n() => {" + step + "}";
  return script + "];\nexport function update(value) { steps.shift()?.(); return value; }";
}

}  // namespace wallpapers
