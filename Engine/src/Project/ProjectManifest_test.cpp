#include "Project/ProjectManifest.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Utils/Testing.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::StartsWith;
using Type = ZadaradudProjectType;

TEST(ProjectManifest, ReadsWhatKindOfWallpaperItIs) {
  const struct {
    const char* text;
    Type type;
    const char* file;
    const char* id;
  } cases[] = {
      {R"({"type": "Scene", "file": "scene.json", "workshopid": 123456789})", Type::Scene, "scene.json", "123456789"},
      {R"({"type": "WEB", "file": "index.html", "workshopid": "abc"})", Type::Web, "index.html", "abc"},
      {R"({"type": "video", "workshopid": -5})", Type::Video, "", "-5"},
      {R"({"type": "webs", "workshopid": 1.5})", Type::Unknown, "", ""},
      {R"({"Type": "web"})", Type::Unknown, "", ""},
      {"[1]", Type::Unknown, "", ""},
  };
  testing::LogCapture log;
  testing::TemporaryFolder folder;
  for (const auto& [text, type, file, id] : cases) {
    ProjectManifest manifest;
    EXPECT_TRUE(ParseProjectManifest(folder.Write("project.json", text), &manifest)) << text;
    EXPECT_EQ(manifest.type, type) << text;
    EXPECT_EQ(manifest.file, file);
    EXPECT_EQ(manifest.workshopId, id);
  }
  EXPECT_THAT(log.Take(), IsEmpty());
}

TEST(ProjectManifest, TellsWhatIsWrong) {
  testing::LogCapture log;
  testing::TemporaryFolder folder;
  const std::pair<std::string, std::string> cases[] = {
      {"", "project path must not be empty"},
      {folder.path() / "none", "can't read project file: " + (folder.path() / "none").string()},
      {folder.path(), "can't read project file: " + folder.path().string()},
      {folder.Write("empty", ""), "[json.exception.parse_error.101] parse error at line 1, column 1"},
      {folder.Write("comma", R"({"type": "scene",})"), "[json.exception.parse_error.101] parse error at line 1"},
      {folder.Write("type", R"({"type": 1})"), "project type must be a string"},
      {folder.Write("file", R"({"type": "scene", "file": 5})"), "project file entry must be a string"},
  };
  for (const auto& [path, message] : cases) {
    ProjectManifest manifest{Type::Web, "kept", "kept"};
    std::string error;
    EXPECT_FALSE(ParseProjectManifest(path, &manifest, &error));
    EXPECT_THAT(error, StartsWith(message));
    EXPECT_THAT(log.Take(), ElementsAre("1 project manifest: " + error));
    EXPECT_EQ(manifest.file, "kept");
  }
}

}  // namespace
}  // namespace zadaradud
