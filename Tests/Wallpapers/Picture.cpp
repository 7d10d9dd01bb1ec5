#include "Tests/Wallpapers/Picture.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

namespace wallpapers {
namespace {

std::string size(int width, int height) { return std::to_string(width) + "x" + std::to_string(height); }

void write(const std::string& path, const Picture& picture) {
  const std::string command =
      "convert -size " + size(picture.width, picture.height) + " -depth 8 rgba:- -alpha off '" + path + "'";
  if (std::FILE* const program = popen(command.c_str(), "w")) {
    std::fwrite(picture.rgba.data(), 1, picture.rgba.size(), program);
    pclose(program);
  }
}

}  // namespace

Picture converted(const std::string& folder, const std::string& arguments, int width, int height) {
  Picture picture{width, height, std::vector<std::uint8_t>(std::size_t(width) * height * 4)};
  const std::string command = "cd '" + folder + "' && convert " + arguments + " -alpha set -depth 8 rgba:-";
  std::FILE* const program = popen(command.c_str(), "r");
  const std::size_t read = program ? std::fread(picture.rgba.data(), 1, picture.rgba.size(), program) : 0;
  const bool more = program && std::fgetc(program) != EOF;
  if (!program || pclose(program) != 0 || more || read != picture.rgba.size()) return {};
  return picture;
}

int largestDifference(const Picture& shown, const Picture& expected) {
  if (shown.width != expected.width || shown.height != expected.height || expected.rgba.empty()) return 256;
  int largest = 0;
  for (std::size_t i = 0; i < expected.rgba.size(); ++i)
    if (i % 4 != 3) largest = std::max(largest, std::abs(shown.rgba[i] - expected.rgba[i]));
  return largest;
}

std::string keep(const std::string& name, const Picture& shown, const Picture& expected) {
  const std::filesystem::path folder = std::filesystem::temp_directory_path() / "zorvane-wallpapers";
  std::filesystem::create_directories(folder);
  const std::string path = folder / name;
  write(path + "-shown.png", shown);
  write(path + "-expected.png", expected);
  return "see " + path + "-shown.png and " + path + "-expected.png";
}

}  // namespace wallpapers
