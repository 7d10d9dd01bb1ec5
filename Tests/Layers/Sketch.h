// A small wallpaper of 160 x 90 that a test writes, in a folder of its own. Its files are:
//   models/card.json    a picture of 32 x 20, with a soft edge
//   models/runner.json  a sprite sheet of 32 x 32: red, then blue, half a second each
//   models/misty.json   shows the fog's and the light's settings as colours
//   effects/wash.json   adds its constant "colour"
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Scripting/Engine/TestPatience.h"
#include "Utils/Testing.h"

namespace wallpapers {

class Sketch {
 public:
  // The objects and the general settings are JSON. The script belongs to a layer of no size, with the id 99.
  explicit Sketch(std::string_view objects, std::string_view general = "{}", const std::string& script = {});

  void write(std::string_view name, std::string_view content) const {
    folder_.Write("wallpaper/" + std::string(name), content);
  }
  std::string project() const { return folder_.path() / "wallpaper/project.json"; }
  std::string cache() const { return folder_.path() / "cache"; }

 private:
  zadaradud::testing::TemporaryFolder folder_;
  zadaradud::testing::PatientScripts patient_;
};

// A script that does each step in a frame of its own, once the scene has been drawn as it was loaded.
std::string inTurn(const std::vector<std::string>& steps);

}  // namespace wallpapers
