#include "Project/SceneSourceResolver.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <fstream>
#include <string_view>
#include <utility>

#include "Fs/FoldedNames.h"
#include "Fs/PhysicalFs.h"
#include "Fs/WPPkgFs.h"
#include "Platform/Dispatch/Numbers.h"
#include "Platform/Dispatch/Utf8.h"
#include "Project/ProjectProperties.h"
#include "Utils/Log.h"

namespace zadaradud {
namespace {

using std::filesystem::path;

constexpr const char* kAssets = "/assets";

bool Fail(std::string* error, std::string message) {
  if (error) *error = std::move(message);
  return false;
}

bool Refuse(std::string* error, std::string message) {
  ZLOG_ERROR("scene source: %s", message.c_str());
  return Fail(error, std::move(message));
}

bool IsFile(const path& file) {
  std::error_code error;
  return std::filesystem::is_regular_file(file, error);
}

// What is wrong with the name of a scene document; empty when nothing is.
std::string EntryProblem(const std::string& entry) {
  if (entry.empty()) return "scene entry must not be empty";
  if (entry.front() == '/') return "scene entry must be relative: " + entry;
  const path components = entry;
  if (std::find(components.begin(), components.end(), "..") != components.end())
    return "scene entry leaves its folder: " + entry;
  return {};
}

std::string PackageFor(const path& folder, const std::string& entry) {
  const path name = path(entry).replace_extension(".pkg");
  const path written = folder / name;
  if (IsFile(written)) return written;
  const std::string found = fs::FoldedNames().Resolve(folder.empty() ? "." : folder.string(), name.string());
  return IsFile(found) ? found : written.string();
}

bool MountFolder(fs::VFS& vfs, const std::string& folder) {
  auto files = fs::CreatePhysicalFs(folder, false);
  return files && vfs.Mount(kAssets, std::move(files));
}

void MountCache(fs::VFS& vfs, const std::string& folder) {
  auto files = fs::CreatePhysicalFs(folder, true);
  if (files && access(folder.c_str(), W_OK) == 0 && vfs.Mount("/cache", std::move(files), "cache")) return;
  ZLOG_ERROR("shader cache not available, loading without it: %s", folder.c_str());
}

}  // namespace

bool ResolveSceneSourcePaths(const std::string& source, SceneSourceResolution* out, std::string* error) {
  if (!out) return Refuse(error, "scene source output must not be null");
  *out = {};
  if (source.empty()) return Refuse(error, "no scene source was given");

  const path folder = path(source).parent_path();
  // The folder's name becomes the scene's id, which stands in documents. Unpacked archives give names in any encoding.
  const std::string folder_name = dispatch::asUtf8(folder.filename().string()), file_name = path(source).filename();
  SceneSourceResolution resolution;
  std::string entry = file_name;
  if (file_name == "project.json") {
    std::string problem;
    if (!ParseProjectManifest(source, &resolution.manifest, &problem)) return Refuse(error, std::move(problem));
    if (resolution.manifest.type != ZadaradudProjectType::Scene) {
      resolution.status = SceneSourceResolution::Status::NotAScene;
      *out = std::move(resolution);
      return true;
    }
    entry = resolution.manifest.file.empty() ? "scene.json" : resolution.manifest.file;
  } else {
    resolution.manifest = {ZadaradudProjectType::Scene, file_name, folder_name};
  }
  if (std::string problem = EntryProblem(entry); !problem.empty()) return Refuse(error, std::move(problem));

  resolution.paths = {PackageFor(folder, entry), path(entry).replace_extension(".json"), folder, folder_name};
  *out = std::move(resolution);
  return true;
}

bool ResolveSceneSourcePaths(const std::string& source, SceneSourcePaths* out, std::string* error) {
  if (!out) return Refuse(error, "scene source output must not be null");
  *out = {};
  SceneSourceResolution resolution;
  if (!ResolveSceneSourcePaths(source, &resolution, error)) return false;
  if (resolution.status == SceneSourceResolution::Status::NotAScene)
    return Refuse(error, std::string("project is not a scene: ") + ToString(resolution.manifest.type));
  *out = std::move(resolution.paths);
  return true;
}

bool MountSceneSource(fs::VFS& vfs, const SceneSourcePaths& paths, std::string* error) {
  if (!MountFolder(vfs, paths.folder)) return Fail(error, "can't load pkg directory: " + paths.folder);
  if (IsFile(paths.packagePath)) {
    auto package = fs::WPPkgFs::CreatePkgFs(paths.packagePath);
    if (!package || !vfs.Mount(kAssets, std::move(package)))
      ZLOG_INFO("load pkg file %s failed, fallback to use dir", paths.packagePath.c_str());
  }
  return true;
}

bool MountSceneFileSpace(fs::VFS& vfs, const std::string& sharedAssets, const SceneSourcePaths& paths,
                         const std::string& cacheFolder, std::string* error) {
  if (!MountFolder(vfs, sharedAssets)) return Fail(error, "the shared assets cannot be mounted: " + sharedAssets);
  std::string problem;
  if (!MountSceneSource(vfs, paths, &problem))
    return Fail(error, "the wallpaper's files cannot be mounted: " + problem);
  if (!cacheFolder.empty()) MountCache(vfs, cacheFolder);
  return fs::InstallVirtualAssets(vfs) || Fail(error, "the built-in assets cannot be installed");
}

std::uint16_t ReadPackageVersion(const std::string& packagePath) {
  if (!IsFile(packagePath)) return 0;  // opening a pipe would wait for good
  std::ifstream file(packagePath, std::ios::binary);
  std::array<unsigned char, 4> length{};
  file.read(reinterpret_cast<char*>(length.data()), length.size());
  if (!file || length[0] > 64 || length[1] || length[2] || length[3]) return 0;
  std::string version(length[0], '\0');
  file.read(version.data(), length[0]);
  constexpr std::string_view kMark = "PKGV";
  if (!file || !version.starts_with(kMark)) return 0;
  const std::string_view digits = std::string_view(version).substr(kMark.size());
  if (digits.find_first_not_of("0123456789") != std::string_view::npos) return 0;
  return dispatch::readNumber<std::uint16_t>(digits).value_or(0);
}

bool ReadSceneProperties(const std::string& projectFile, const std::string& savedChoices,
                         PropertyMap* projectProperties, PropertyMap* properties, std::string* error) {
  std::string problem;
  if (!ParseProjectProperties(projectFile, projectProperties, &problem))
    return Fail(error, "the project properties cannot be read: " + problem);
  if (properties != projectProperties) *properties = *projectProperties;
  if (savedChoices.empty()) return true;
  PropertyMap choices;
  if (!ParseFlatProjectPropertyOverrideJson(savedChoices, &choices, &problem))
    return Fail(error, "the saved property choices cannot be read: " + problem);
  *properties = MergeProjectProperties(*projectProperties, choices);
  return true;
}

}  // namespace zadaradud
