// What the person typed.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace host {

struct Size {
  std::uint32_t width = 0, height = 0;

  friend bool operator==(const Size&, const Size&) = default;
};

struct Options {
  std::string wallpaper;    // a folder or a file of it
  std::string pictureFile;  // of `snapshot`; empty plays in a window
  std::string assets;
  std::optional<Size> size;
  std::chrono::duration<double> after{0};  // of play, before the picture is taken
  std::vector<std::pair<std::string, std::string>> properties;
  std::uint32_t fps = 30;
  std::int32_t scaling = 3;  // fill: no bars beside the wallpaper
  bool mute = false;
  bool help = false;
};

extern const char* const kHelp;

// None when the line makes no sense, with what is wrong in `error`.
std::optional<Options> ReadOptions(int count, char** words, std::string& error);

}  // namespace host
