#include "WallpaperSource.h"

#include <unistd.h>

#include <cctype>
#include <filesystem>

namespace host {
namespace {

namespace fs = std::filesystem;

std::string FindInFolder(const fs::path& folder) {
  std::error_code problem;
  for (const char* file : {"project.json", "scene.json", "scene.pkg"})
    if (fs::is_regular_file(folder / file, problem)) return folder / file;
  return {};
}

std::string ExtensionOf(const fs::path& file) {
  std::string extension = file.extension();
  for (char& c : extension) c = static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
  return extension;
}

}  // namespace

std::string FindWallpaperSource(const std::string& named, std::string& error) {
  std::error_code problem;
  const fs::path path = fs::canonical(named, problem);
  if (problem) {
    error = problem == std::errc::no_such_file_or_directory ? "there is no \"" + named + "\""
                                                            : "cannot open \"" + named + "\": " + problem.message();
    return {};
  }
  if (fs::is_directory(path, problem)) {
    std::string source = FindInFolder(path);
    if (!source.empty()) return source;
    error = access(path.c_str(), R_OK | X_OK) == 0
                ? "\"" + named + "\" holds no wallpaper: neither a project.json nor a scene"
                : "the folder \"" + named + "\" may not be read";
    return {};
  }
  const std::string extension = ExtensionOf(path);
  if (extension != ".json" && extension != ".pkg") {
    error = "\"" + named + "\" is no wallpaper: that is a folder, its project.json, its scene.json or a .pkg";
    return {};
  }
  return path;
}

}  // namespace host
