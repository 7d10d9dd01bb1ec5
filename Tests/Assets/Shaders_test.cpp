#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>
#include <fstream>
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

// Why the shader does not compile with the setting switched on; empty when it does.
std::string Problem(Folders folders, const std::string& name, const std::string& setting) {
  nlohmann::json request = {{"shader_name", name}, {"stages", nlohmann::json::array()}};
  for (const auto& [kind, extension] : {std::pair("vertex", ".vert"), {"fragment", ".frag"}})
    request["stages"].push_back({{"kind", kind}, {"source", Read(folders.find(name + extension))}});
  if (!setting.empty()) request["combos"] = {{{"name", setting}, {"value", "1"}}};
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
      EXPECT_EQ(Problem(folders, name, ""), "") << name;
      std::set<std::string> settings = Settings(folders, Read(file.path()));
      settings.merge(Settings(folders, Read(folders.find(name + ".vert"))));
      for (const std::string& setting : settings)
        EXPECT_EQ(Problem(folders, name, setting), "") << name << " with " << setting;
    }
  }
  EXPECT_GT(shaders, 15);
}

}  // namespace
