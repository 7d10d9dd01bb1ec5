// The program: plays a wallpaper in a window, or writes a picture of it.
#include <cstdio>
#include <cstdlib>
#include <string>

#include "Options.h"
#include "Snapshot.h"
#include "Terminal.h"
#include "WallpaperSource.h"
#include "Window.h"

namespace {

constexpr const char* kPictureWithoutDisplay = "zorvane.png";

// Mesa's software driver draws rectangles in a way of its own, which changes colours that a shader hands on as they
// are. It may only be told so here, while there is a single thread.
void DrawRectanglesLikeOthers() {
  const char* const chosen = std::getenv("LP_PERF");
  const std::string others = chosen && *chosen ? std::string(chosen) + "," : "";
  setenv("LP_PERF", (others + "no_rast_linear").c_str(), 1);
}

bool Show(const std::string& source, const host::Options& options, std::string& error) {
  if (!options.pictureFile.empty()) return host::WriteSnapshot(source, options, options.pictureFile, error);
  if (const auto window = host::Window::open(options)) return window->play(source, options, error);
  if (!host::WriteSnapshot(source, options, kPictureWithoutDisplay, error)) return false;
  std::printf("There is no display, so here is a picture: %s\n", kPictureWithoutDisplay);
  return true;
}

}  // namespace

int main(int count, char** words) {
  DrawRectanglesLikeOthers();
  std::string error;
  const auto options = host::ReadOptions(count, words, error);
  if (options && options->help) {
    std::fputs(host::kHelp, stdout);
    return 0;
  }
  std::string source;
  if (options) {
    source = host::FindWallpaperSource(options->wallpaper, error);
  } else {
    error += " (zorvane --help tells more)";
  }
  if (!source.empty() && Show(source, *options, error)) return 0;
  host::Tell(error);
  return 1;
}
