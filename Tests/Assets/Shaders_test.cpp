#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <nlohmann/json.hpp>
#include <regex>
#include <set>
#include <sstream>

#include "xlat_shader.h"

namespace {

namespace fs = std::filesystem;

const fs::path kRoot = fs::path(ZORVANE_TESTS).parent_path();

std::string Read(const fs::path& path) {
  std::ostringstream text;
  text << std::ifstream(path, std::ios::binary).rdbuf();
  return text.str();
}

// A wallpaper's own files come first, then the shared ones.
struct Folders {
  fs::path own, shared = kRoot / "Assets/shaders";

  fs::path find(const std::string& name) const { return fs::exists(own / name) ? own / name : shared / name; }
};

XlatShaderIncludeBuffer Include(const char* name, void* folders) {
  const std::string text = Read(static_cast<Folders*>(folders)->find(name));
  if (text.empty()) return {};
  auto* bytes = new std::uint8_t[text.size()];
  std::memcpy(bytes, text.data(), text.size());
  return {bytes, text.size(), [](const std::uint8_t* data, std::size_t, void*) { delete[] data; }, nullptr};
}

// The names that decide which lines of a shader count, includes among them.
std::set<std::string> Settings(const Folders& folders, const std::string& source) {
  static const std::regex condition(R"(#if (\w+))"), include(R"(#include \"([^\"]+)\")");
  std::set<std::string> names;
  for (std::sregex_iterator it(source.begin(), source.end(), condition), end; it != end; ++it) names.insert((*it)[1]);
  for (std::sregex_iterator it(source.begin(), source.end(), include), end; it != end; ++it)
    names.merge(Settings(folders, Read(folders.find((*it)[1]))));
  return names;
}

// Why the shader does not compile with these values; empty when it does.
std::string Problem(Folders folders, const std::string& name, const std::map<std::string, int>& settings) {
  nlohmann::json request = {{"shader_name", name}, {"stages", nlohmann::json::array()}};
  for (const auto& [kind, extension] : {std::pair("vertex", ".vert"), {"fragment", ".frag"}})
    request["stages"].push_back({{"kind", kind}, {"source", Read(folders.find(name + extension))}});
  for (const auto& [setting, value] : settings)
    request["combos"].push_back({{"name", setting}, {"value", std::to_string(value)}});
  XlatShaderProgram* program = nullptr;
  if (xlat_shader_compile_program(request.dump().c_str(), Include, &folders, &program) != 0)
    return xlat_shader_last_error();
  xlat_shader_program_free(program);
  return {};
}

TEST(Shaders, CompileWithEachSettingOnAndOff) {
  std::vector<fs::path> roots{kRoot / "Assets"};
  for (const auto& wallpaper : fs::directory_iterator(kRoot / "Examples"))
    if (fs::exists(wallpaper.path() / "shaders")) roots.push_back(wallpaper.path());
  int shaders = 0;
  for (const fs::path& root : roots) {
    const Folders folders{root / "shaders"};
    for (const auto& file : fs::recursive_directory_iterator(folders.own)) {
      if (file.path().extension() != ".frag") continue;
      const std::string name = file.path().lexically_relative(folders.own).replace_extension().string();
      ++shaders;
      EXPECT_EQ(Problem(folders, name, {}), "") << name;
      std::set<std::string> settings = Settings(folders, Read(file.path()));
      settings.merge(Settings(folders, Read(folders.find(name + ".vert"))));
      for (const std::string& setting : settings)
        EXPECT_EQ(Problem(folders, name, {{setting, 1}}), "") << name << " with " << setting;
    }
  }
  EXPECT_GT(shaders, 15);
}

// Most settings of light count only beside others.
TEST(Shaders, OfLightCompileWithEverythingOnAndEachSettingOff) {
  const std::pair<std::string, std::vector<std::string>> shaders[] = {
      {"genericimage2",
       {"LIGHTING", "PRELIGHTING", "REFLECTION", "SCENE_ORTHO", "FOG_DIST", "FOG_HEIGHT", "ADDITIVE", "BLENDMODE",
        "LIGHTS_POINT", "LIGHTS_TUBE", "LIGHTS_DIRECTIONAL", "LIGHTS_POINT_SHADOW", "LIGHTS_DIRECTIONAL_SHADOW",
        "LIGHTS_SPOT_SHADOW", "LIGHTS_SPOT_COOKIE", "LIGHTS_SPOT_SHADOW_COOKIE", "LIGHTS_SHADOW_MAPPING"}},
      {"util/volumetrics_light", {"POINTLIGHT", "FULLSCREEN", "COOKIE", "SHADOW"}}};
  for (const auto& [name, settings] : shaders) {
    std::map<std::string, int> values{{"LIGHTS_SPOT", 4}, {"LIGHTS_COOKIE", 1}};
    for (const std::string& setting : settings) values[setting] = 1;
    int turn = 0;
    for (const std::string& setting : settings) {
      values["QUALITY"] = values["LIGHTS_SHADOW_MAPPING_QUALITY"] = 1 + turn++ % 4;
      values[setting] = 0;
      EXPECT_EQ(Problem({kRoot / "Assets/shaders"}, name, values), "") << name << " without " << setting;
      values[setting] = 1;
    }
  }
}

}  // namespace
