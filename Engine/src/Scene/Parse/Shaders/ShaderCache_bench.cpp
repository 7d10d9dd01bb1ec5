// What a shader program takes that a cache still has, beside reading its files and parsing them with the JSON library.
#include <filesystem>
#include <memory>
#include <nlohmann/json.hpp>
#include <string>
#include <vector>

#include "Fs/PhysicalFs.h"
#include "Fs/VFS.h"
#include "Scene/Parse/Shaders/WPShaderParser.h"
#include "Tests/SideBySide/SideBySide.h"
#include "Utils/Testing.h"

namespace zadaradud {
namespace {

const std::filesystem::path kShaders = std::filesystem::path(ZORVANE_TESTS) / "Shaders";

// The example effects, compiled into a cache of their own.
struct CachedExamples {
  struct Example {
    std::string name;
    std::vector<WPShaderUnit> units;
  };

  CachedExamples() {
    std::filesystem::create_directories(folder.path() / "assets");
    std::filesystem::copy(kShaders, folder.path() / "assets/shaders");
    vfs.Mount("/assets", fs::CreatePhysicalFs(folder.path().string() + "/assets", false));
    vfs.Mount("/cache", fs::CreatePhysicalFs(folder.path().string() + "/cache", true), "cache");
    for (const auto& file : std::filesystem::directory_iterator(kShaders)) {
      if (file.path().extension() != ".vert") continue;
      auto fragment = file.path();
      examples.push_back({file.path().stem(),
                          {{ShaderType::Vertex, testing::ReadFile(file.path()), {}},
                           {ShaderType::Fragment, testing::ReadFile(fragment.replace_extension(".frag")), {}}}});
    }
    Compile();
  }

  void Compile() {
    for (const Example& example : examples) {
      auto units = example.units;
      WPShaderInfo info;
      const std::vector<WPShaderTexInfo> textures(3, {.present = true, .enabled = true});
      side_by_side::keep(WPShaderParser::CompileToMslTranslator("scene", example.name, units, vfs, info, textures));
    }
  }

  void ReadAndParse() const {
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder.path() / "cache"))
      if (file.is_regular_file()) side_by_side::keep(nlohmann::json::parse(testing::ReadFile(file.path())));
  }

  testing::TemporaryFolder folder;
  fs::VFS vfs;
  std::vector<Example> examples;
};

SIDE_BY_SIDE("shader-cache-memory") {
  CachedExamples cached;
  side_by_side::compare([&] { cached.Compile(); }, [&] { cached.ReadAndParse(); }, 31);
}

SIDE_BY_SIDE("shader-cache-disk") {
  CachedExamples cached;
  const auto compile = [&] {
    WPShaderParser::ClearProgramCache();
    cached.Compile();
  };
  side_by_side::compare(
      compile, [&] { cached.ReadAndParse(); }, 31);
}

}  // namespace
}  // namespace zadaradud
