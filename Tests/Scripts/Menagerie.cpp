#include "Tests/Scripts/Menagerie.h"

#include "Audio/TestSounds.h"
#include "Media/TestClips.h"

namespace scripts {

using namespace zadaradud::testing;
using nlohmann::json;

Menagerie::Menagerie() {
  const json all = json::parse(ReadFile(ZORVANE_TESTS "/Scripts/menagerie.json"));
  document["objects"] = all["objects"];
  document["general"].update(all["general"]);
  project["general"]["properties"] = all["properties"];
  for (const auto& [name, content] : all["files"].items()) Write(name, content.dump());

  const auto borrow = [this](const std::string& example, const std::string& name) {
    Write(name, ReadFile(ZORVANE_TESTS "/../Examples/" + example + "/" + name));
  };
  for (const char* name : {"models/runner.json", "materials/runner.json", "materials/runner.tex"})
    borrow("flipbook", name);
  for (const char* name : {"materials/effects/shade.json", "shaders/effects/shade.vert", "shaders/effects/shade.frag"})
    borrow("wildflower", name);

  Write("tone.wav", WavOf(std::vector(4800, 0.5f)));
  Ffmpeg(NumberedPictures(10) + kH264 + "-threads 1 " + Path("materials/film.mp4"));

  json arm = all["arm"], mesh = puppets::Rectangles({{0, -4, 24, 4, 0}, {30, -4, 50, 4, 1}});
  for (json place : mesh["positions"]) {
    place.push_back(mesh["positions4"].empty() ? 1 : 0);  // the first vertex follows the morph
    mesh["positions4"].push_back(place);
  }
  mesh.erase("positions");
  mesh["flags"] = 0x1000;
  arm["meshes"] = {mesh};
  WriteModel("arm", arm);
}

void Menagerie::AddScript(const std::string& script, const std::string& layer) {
  Add({{"name", layer},
       {"image", "models/util/solidlayer.json"},
       {"size", "1 1"},
       {"alpha", 0},
       {"visible", {{"value", true}, {"script", script}}}});
}

}  // namespace scripts
