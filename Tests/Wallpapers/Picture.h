// Pictures that tests compare, and what ImageMagick makes of the same files.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

namespace wallpapers {

struct Picture {
  int width = 0, height = 0;
  std::vector<std::uint8_t> rgba;  // row by row from the top

  const std::uint8_t* at(int x, int y) const { return &rgba[(std::size_t(y) * width + x) * 4]; }
};

// What `convert` with these arguments makes, run in `folder`. Empty when it fails.
Picture converted(const std::string& folder, const std::string& arguments, int width, int height);

// The largest difference of a colour in the two pictures; 256 for different sizes. Transparency doesn't count: a screen
// shows none.
int largestDifference(const Picture& shown, const Picture& expected);

// Writes both into a folder for temporary files and says where.
std::string keep(const std::string& name, const Picture& shown, const Picture& expected);

}  // namespace wallpapers
