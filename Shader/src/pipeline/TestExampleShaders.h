// For tests and measurements: the effects in Tests/Shaders, written in the dialect.
#pragma once

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <string_view>
#include <vector>

#include "documents/Request.h"
#include "source/Source.h"

namespace xlat {

// An effect, which is `<name>.vert` and `<name>.frag`, with the settings to translate it for.
struct ExampleShader {
  std::string name;
  std::vector<request::Combo> combos;
};

// Every effect, some of them with several settings.
inline std::vector<ExampleShader> example_shaders() {
  const std::vector<request::Combo> lights = {{"LIGHTING", "1"},
                                              {"NORMALMAP", "1"},
                                              {"LIGHTS_POINT", "2"},
                                              {"LIGHTS_SPOT", "4"},
                                              {"LIGHTS_TUBE", "1"},
                                              {"LIGHTS_DIRECTIONAL", "2"},
                                              {"LIGHTS_POINT_SHADOW", "1"},
                                              {"LIGHTS_SPOT_SHADOW", "1"},
                                              {"LIGHTS_SPOT_COOKIE", "1"},
                                              {"LIGHTS_SPOT_SHADOW_COOKIE", "1"},
                                              {"LIGHTS_DIRECTIONAL_SHADOW", "1"},
                                              {"LIGHTS_SHADOW_MAPPING", "1"}};
  return {{"tint", {{"BLEND", "0"}}},
          {"tint", {{"BLEND", "2"}, {"MASK", "1"}, {"INVERT", "1"}}},
          {"ripple", {{"SWIRL", "1"}}},
          {"blur", {{"TAPS", "4"}, {"GLOW", "1"}}},
          {"blur", {{"TAPS", "2"}, {"VERTICAL", "1"}}},
          {"cells", {}},
          {"lit", {}},
          {"lit", lights},
          {"dissolve", {{"PATTERN", "1"}}},
          {"spectrum", {}}};
}

// The files of that folder, for #include and by name.
class ExampleFiles : public source::IncludeSource {
 public:
  source::ReadResult read(std::string_view path) override {
    std::ifstream file(std::filesystem::path(ZORVANE_TESTS "/Shaders") / path, std::ios::binary);
    if (!file) return include::IncludeError{std::string(path), include::NotFound{}};
    return std::make_shared<const std::string>(std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>());
  }

  std::string text(const std::string& name, request::StageKind stage) {
    return **read(name + (stage == request::StageKind::Vertex ? ".vert" : ".frag"));
  }
};

}  // namespace xlat
