// snapshots PICTURE: for damaged_copies.py. Does for each wallpaper that a line of its input names what "zorvane
// snapshot" does, and answers "picture" or "reason: ...". Under a sanitizer, starting a process costs more than the
// snapshot.
#include <iostream>
#include <string>

#include "Host/Snapshot.h"
#include "Host/WallpaperSource.h"
#include "zorvane.h"

int main(int count, char** words) {
  if (count != 2) return std::cerr << "snapshots PICTURE\n", 2;
  tev_set_scene_resolution(1);
  const host::Options options{
      .assets = ZORVANE_ASSETS, .size = host::Size{96, 54}, .after = std::chrono::milliseconds(150)};
  for (std::string wallpaper; std::getline(std::cin, wallpaper);) {
    std::string error;
    const std::string source = host::FindWallpaperSource(wallpaper, error);
    const bool written = !source.empty() && host::WriteSnapshot(source, options, words[1], error);
    std::cout << (written ? "picture" : "reason: " + error.substr(0, error.find('\n'))) << std::endl;
  }
}
