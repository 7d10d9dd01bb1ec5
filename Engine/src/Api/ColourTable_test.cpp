#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <string>
#include <utility>
#include <vector>

#include "Utils/Testing.h"
#include "zorvane.h"

namespace zadaradud::api {
namespace {

// Lets Python write it; answers its pixels.
std::string WriteTable(int edge, int slices, const std::string& path) {
  const std::string writer = ZORVANE_TESTS "/Fixtures/write_colour_table.py";
  std::FILE* const pipe = popen(
      ("python3 " + writer + " " + std::to_string(edge) + " " + std::to_string(slices) + " " + path).c_str(), "r");
  std::string pixels;
  for (int c; (c = std::fgetc(pipe)) != EOF;) pixels.push_back(static_cast<char>(c));
  EXPECT_EQ(pclose(pipe), 0);
  return pixels;
}

TEST(ColourTable, ComesBackByteForByte) {
  const testing::TemporaryFolder folder;
  const testing::LogCapture log;
  const std::string path = folder.path() / "warm.tex";
  const std::string pixels = WriteTable(32, 32, path);
  ASSERT_EQ(pixels.size(), 131072u);

  uint32_t edge = 0;
  ASSERT_EQ(tev_lut_load_rgba8(path.c_str(), &edge, nullptr, 0), 0) << tev_last_error();
  EXPECT_EQ(edge, 32u);
  std::vector<uint8_t> buffer(131072, 1);
  EXPECT_EQ(tev_lut_load_rgba8(path.c_str(), &edge, buffer.data(), 131071), 1);
  EXPECT_STREQ(tev_last_error(), "the LUT buffer is too small");
  EXPECT_EQ(buffer, std::vector<uint8_t>(131072, 1));
  ASSERT_EQ(tev_lut_load_rgba8(path.c_str(), &edge, buffer.data(), buffer.size()), 0);
  EXPECT_TRUE(std::equal(buffer.begin(), buffer.end(), pixels.begin(), pixels.end(),
                         [](uint8_t a, char b) { return a == static_cast<uint8_t>(b); }));
}

TEST(ColourTable, TellsWhatIsWrong) {
  const testing::TemporaryFolder folder;
  const testing::LogCapture log;
  const std::string cube = folder.path() / "cube.tex";
  WriteTable(4, 4, cube);
  WriteTable(4, 2, folder.path() / "flat.tex");
  std::filesystem::copy_file(cube, folder.path() / "cube.TEX");
  std::filesystem::copy_file(cube, folder.path() / "half.tex");
  std::filesystem::resize_file(folder.path() / "half.tex", std::filesystem::file_size(cube) / 2);
  const std::pair<std::string, const char*> cases[] = {
      {"", "the LUT path is NULL or empty"},
      {folder.path() / "cube.TEX", "the LUT is not a .tex file"},
      {folder.path() / "nowhere/cube.tex", "the LUT's folder cannot be opened"},
      {folder.path() / "other.tex", "the LUT cannot be decoded"},
      {folder.path() / "half.tex", "the LUT cannot be decoded"},
      {folder.path() / "flat.tex", "the LUT is not an RGBA8 cube"},
  };
  for (const auto& [path, reason] : cases) {
    uint32_t edge = 7;
    EXPECT_EQ(tev_lut_load_rgba8(path.c_str(), &edge, nullptr, 0), 1) << path;
    EXPECT_STREQ(tev_last_error(), reason) << path;
    EXPECT_EQ(edge, 7u);
  }
}

}  // namespace
}  // namespace zadaradud::api
