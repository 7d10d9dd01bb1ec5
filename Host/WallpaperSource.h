#pragma once

#include <string>

namespace host {

// The file by which the engine knows a wallpaper, from what a person calls it: its folder, its project.json, its
// scene.json or its package. Empty when there is no such wallpaper, with the reason in `error`.
std::string FindWallpaperSource(const std::string& named, std::string& error);

}  // namespace host
