#include "WallpaperSource.h"

#include <filesystem>

namespace host {

std::string FindWallpaperSource(const std::string& named, std::string& error) {
  namespace fs = std::filesystem;
  std::error_code problem;
  const fs::path path = fs::canonical(named, problem);
  if (problem) {
    error = "there is no " + named;
    return {};
  }
  if (!fs::is_directory(path, problem)) {
    // A package is only half of a wallpaper: its settings lie beside it.
    const fs::path project = path.parent_path() / "project.json";
    return path.extension() == ".pkg" && fs::exists(project, problem) ? project.string() : path.string();
  }
  for (const char* file : {"project.json", "scene.json", "scene.pkg"})
    if (fs::is_regular_file(path / file, problem)) return path / file;
  error = named + " holds no wallpaper: neither a project.json nor a scene";
  return {};
}

}  // namespace host
