#include "Project/SceneSourceResolver.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>

#include "Utils/Testing.h"

namespace zadaradud {
namespace {

using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::StartsWith;

std::string Number(std::uint32_t value) { return {static_cast<char>(value), static_cast<char>(value >> 8), 0, 0}; }
std::string Text(const std::string& text) { return Number(text.size()) + text; }

// A package that holds one file.
std::string Package(const std::string& name, const std::string& content, const std::string& version = "PKGV0023") {
  return Text(version) + Number(1) + Text(name) + Number(0) + Number(content.size()) + content;
}

class SceneSourceTest : public ::testing::Test {
 protected:
  std::string Read(const char* path) {
    const auto stream = vfs_.Open(path);
    return stream ? stream->ReadAllStr() : "(none)";
  }

  testing::LogCapture log_;
  testing::TemporaryFolder folder_, assets_;
  const std::string root_ = folder_.path();
  fs::VFS vfs_;
  std::string error_;
};

TEST_F(SceneSourceTest, NamesTheFilesOfAScene) {
  const struct {
    std::string source, project, package, entry;
  } cases[] = {
      {"/project.json", R"({"type": "scene", "file": "main.json"})", "/main.pkg", "main.json"},
      {"/project.json", R"({"type": "scene"})", "/scene.pkg", "scene.json"},
      {"/project.json", R"({"type": "scene", "file": "scenes/main"})", "/scenes/main.pkg", "scenes/main.json"},
      {"/scene.pkg", "", "/scene.pkg", "scene.json"},
      {"/Project.json", "", "/Project.pkg", "Project.json"},
  };
  for (const auto& [source, project, package, entry] : cases) {
    folder_.Write("project.json", project);
    SceneSourceResolution resolution;
    ASSERT_TRUE(ResolveSceneSourcePaths(root_ + source, &resolution)) << source;
    EXPECT_EQ(resolution.paths.packagePath, root_ + package);
    EXPECT_EQ(resolution.paths.sceneEntry, entry);
    EXPECT_EQ(resolution.paths.folder, root_);
    EXPECT_EQ(resolution.paths.folderName, folder_.path().filename());
  }
}

TEST_F(SceneSourceTest, RefusesWhatIsNoScene) {
  const std::string project = folder_.Write("project.json", R"({"type": "video", "file": "clip.webm"})");
  SceneSourceResolution resolution;
  ASSERT_TRUE(ResolveSceneSourcePaths(project, &resolution));
  EXPECT_EQ(resolution.status, SceneSourceResolution::Status::NotAScene);
  EXPECT_EQ(resolution.paths.sceneEntry, "");
  SceneSourcePaths paths{"old", "old", "old", "old"};
  EXPECT_FALSE(ResolveSceneSourcePaths(project, &paths, &error_));
  EXPECT_EQ(error_, "project is not a scene: video");
  EXPECT_EQ(paths.folder, "");

  const std::pair<std::string, std::string> entries[] = {
      {"/abs.json", "scene entry must be relative: /abs.json"},
      {"../x.json", "scene entry leaves its folder: ../x.json"},
      {"a/../../x.json", "scene entry leaves its folder: a/../../x.json"},
  };
  for (const auto& [entry, message] : entries) {
    folder_.Write("project.json", R"({"type": "scene", "file": ")" + entry + "\"}");
    log_.Take();
    EXPECT_FALSE(ResolveSceneSourcePaths(project, &paths, &error_));
    EXPECT_EQ(error_, message);
    EXPECT_THAT(log_.Take(), ElementsAre("1 scene source: " + message));
  }
  EXPECT_FALSE(ResolveSceneSourcePaths(root_ + "/", &paths, &error_));
  EXPECT_EQ(error_, "scene entry must not be empty");
  EXPECT_FALSE(ResolveSceneSourcePaths("", &paths, &error_));
  EXPECT_EQ(error_, "no scene source was given");
  EXPECT_FALSE(ResolveSceneSourcePaths(root_ + "/none/project.json", &paths, &error_));
  EXPECT_THAT(error_, StartsWith("can't read project file: "));
}

TEST_F(SceneSourceTest, LayersPackageFolderAndAssets) {
  for (const char* name : {"scene.json", "folder", "assets"}) assets_.Write(name, "from assets");
  for (const char* name : {"scene.json", "folder"}) folder_.Write(name, "from folder");
  // Named by somebody whose file system doesn't care.
  folder_.Write("Scene.PKG", Package("scene.json", "from package"));
  SceneSourcePaths paths;
  ASSERT_TRUE(ResolveSceneSourcePaths(root_ + "/scene.json", &paths));
  EXPECT_EQ(ReadPackageVersion(paths.packagePath), 23);
  ASSERT_TRUE(MountSceneFileSpace(vfs_, assets_.path(), paths, root_ + "/cache", &error_)) << error_;
  EXPECT_EQ(Read("/assets/scene.json"), "from package");
  EXPECT_EQ(Read("/assets/folder"), "from folder");
  EXPECT_EQ(Read("/assets/assets"), "from assets");
  EXPECT_EQ(vfs_.mounts().back().name, "cache");
  EXPECT_TRUE(vfs_.OpenW("/cache/program.json"));
}

TEST_F(SceneSourceTest, DoesWithoutPackageAndCache) {
  folder_.Write("scene.json", "from folder");
  folder_.Write("scene.pkg", "no package");
  const std::string blocked = folder_.Write("file", "") + "/cache";
  SceneSourcePaths paths;
  ASSERT_TRUE(ResolveSceneSourcePaths(root_ + "/scene.json", &paths));
  EXPECT_TRUE(MountSceneFileSpace(vfs_, assets_.path(), paths, blocked, &error_));
  EXPECT_EQ(Read("/assets/scene.json"), "from folder");
  EXPECT_EQ(vfs_.mounts().size(), 2u);
  const auto lines = log_.Take();
  EXPECT_THAT(lines, Contains("0 load pkg file " + root_ + "/scene.pkg failed, fallback to use dir"));
  EXPECT_THAT(lines, Contains("1 shader cache not available, loading without it: " + blocked));

  fs::VFS other;
  EXPECT_FALSE(MountSceneFileSpace(other, root_ + "/none", paths, "", &error_));
  EXPECT_EQ(error_, "the shared assets cannot be mounted: " + root_ + "/none");
  paths.folder += "/gone";
  EXPECT_FALSE(MountSceneFileSpace(other, assets_.path(), paths, "", &error_));
  EXPECT_EQ(error_, "the wallpaper's files cannot be mounted: can't load pkg directory: " + root_ + "/gone");
}

TEST_F(SceneSourceTest, ReadsThePackageVersion) {
  const std::pair<std::string, int> cases[] = {{"PKGV0023", 23}, {"PKGV65535", 65535}, {"PKGV", 0}, {"PKGV12a", 0},
                                               {"PKGV70000", 0}, {"PKGW0001", 0},      {"", 0},     {"PKGV 1", 0}};
  for (const auto& [version, number] : cases)
    EXPECT_EQ(ReadPackageVersion(folder_.Write("x.pkg", Text(version))), number) << version;
  EXPECT_EQ(ReadPackageVersion(folder_.Write("x.pkg", Text("PKGV" + std::string(61, '0')))), 0);
  EXPECT_EQ(ReadPackageVersion(root_ + "/none"), 0);
}

TEST_F(SceneSourceTest, DoesNotReadWhatHasNoEnd) {
  const std::string package = root_ + "/scene.pkg", project = root_ + "/project.json";
  ASSERT_EQ(mkfifo(package.c_str(), 0600), 0);
  EXPECT_EQ(ReadPackageVersion(package), 0);
  std::filesystem::create_symlink("/dev/null", project);  // a device like /dev/zero, but harmless if it is read
  SceneSourcePaths paths;
  EXPECT_FALSE(ResolveSceneSourcePaths(project, &paths, &error_));
  EXPECT_EQ(error_, "can't read project file: " + project);
}

TEST_F(SceneSourceTest, AppliesTheSavedChoices) {
  const std::string project =
      folder_.Write("project.json", R"({"general": {"properties": {"a": {"value": 1}, "b": {"value": 2}}}})");
  PropertyMap own, all;
  ASSERT_TRUE(ReadSceneProperties(project, "", &own, &all, &error_));
  EXPECT_EQ(all, own);
  ASSERT_TRUE(ReadSceneProperties(project, R"({"b": 3})", &own, &all, &error_));
  EXPECT_EQ(own["b"].asFloat(), 2);
  EXPECT_EQ(all["b"].asFloat(), 3);
  EXPECT_EQ(all["a"].asFloat(), 1);
  EXPECT_FALSE(ReadSceneProperties(project, "{", &own, &all, &error_));
  EXPECT_THAT(error_, StartsWith("the saved property choices cannot be read: [json.exception"));
  EXPECT_EQ(all, own);
  EXPECT_FALSE(ReadSceneProperties(root_ + "/none", "", &own, &all, &error_));
  EXPECT_THAT(error_, StartsWith("the project properties cannot be read: can't read project file: "));
}

}  // namespace
}  // namespace zadaradud
