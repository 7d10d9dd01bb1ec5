#include "Scene/Parse/Textures/WeTextureFormat.h"

#include <gtest/gtest.h>

#include "Scene/Parse/Textures/TestTextures.h"

namespace zadaradud {
namespace {

TEST(WeTextureFormat, LevelSizesAgreeWithOtherWriters) {
  constexpr std::size_t kDdsHeader = 128;
  for (const char* name : {"dxt1", "dxt5"})
    for (const auto& [width, height] : {std::pair{5, 5}, {64, 32}, {3, 9}, {1, 1}}) {
      const std::string dds =
          testing::OutputOf("convert -size " + std::to_string(width) + "x" + std::to_string(height) +
                            " xc:red -alpha set -define dds:mipmaps=0 -define dds:compression=" + name + " dds:-");
      EXPECT_EQ(WeStoredBytes(*WeFormatOfName(name), width, height, 1), dds.size() - kDdsHeader)
          << name << " " << width << "x" << height;
    }
  EXPECT_EQ(WeStoredBytes(*WeFormatOfName("bc7"), 4, 4, 2), 32);
  EXPECT_EQ(WeStoredBytes(*WeFormatOfName("r8"), 3, 3, 1), 9);
  EXPECT_EQ(WeStoredBytes(*WeFormatOfCode(14), 8192, 8192, 128), 68719476736);
  EXPECT_EQ(WeStoredBytes(*WeFormatOfCode(0), 0, 5, 1), 0);
}

TEST(WeTextureFormat, UnknownCodesAndNamesHaveNone) {
  for (const int code : {-1, 3, 5, 16, 22}) EXPECT_EQ(WeFormatOfCode(code), nullptr) << code;
  for (const char* name : {"", "RGBA8888", "dxt"}) EXPECT_EQ(WeFormatOfName(name), nullptr) << name;
}

}  // namespace
}  // namespace zadaradud
