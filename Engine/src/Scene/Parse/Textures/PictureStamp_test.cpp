#include <gtest/gtest.h>

#include "Fs/PhysicalFs.h"
#include "Scene/Parse/Textures/TestTextures.h"
#include "Scene/Parse/Textures/WPTexImageParser.h"
#include "Utils/Testing.h"

namespace zadaradud {
namespace {

using testing::Words;

// A folder whose files changed long ago, unless the test says otherwise.
class SettledFolder final : public fs::Fs {
 public:
  SettledFolder(const std::string& folder, const std::string& state) : folder_(folder), state_(state) {}
  bool Contains(std::string_view path) const override { return folder_.Contains(path); }
  std::shared_ptr<fs::IBinaryStream> Open(std::string_view path) override { return folder_.Open(path); }
  std::shared_ptr<fs::IBinaryStreamW> OpenW(std::string_view) override { return nullptr; }
  std::string Stamp(std::string_view) const override { return state_; }

 private:
  fs::PhysicalFs folder_;
  const std::string& state_;
};

TEST(PictureStamp, ChangesWithAllThatThePictureDependsOn) {
  testing::TexFile sky{.body = 4, .variants = Words({1, 0, 7, 0}) + R"({"condition":"night"})" + '\0', .pictures = {}};
  sky.pictures = {{{1, 1, "abcd", 0, Words({0})}}};
  const testing::TemporaryFolder folder;
  folder.Write("materials/sky.tex", sky.Bytes());
  folder.Write("materials/lake.png", "");
  folder.Write("materials/clip.mp4", "");
  std::string files = "as they were";
  fs::VFS vfs;
  vfs.Mount("/assets", std::make_unique<SettledFolder>(folder.path(), files));
  WPTexImageParser parser(&vfs);
  bool night = false;
  parser.SetVariantCondition([&](std::string_view name, std::string_view) { return name == "night" && night; });

  const std::string lake = parser.PictureStamp("lake"), byDay = parser.PictureStamp("sky");
  EXPECT_NE(lake, "");
  EXPECT_NE(byDay, "");
  EXPECT_EQ(parser.PictureStamp("sky"), byDay);
  EXPECT_EQ(parser.Parse("sky")->stamp, byDay);
  night = true;
  EXPECT_NE(parser.PictureStamp("sky"), byDay);
  night = false;
  parser.SetTextureSurfaceSize(640, 480);
  EXPECT_NE(parser.PictureStamp("sky"), byDay) << "other levels may be left out";
  EXPECT_EQ(parser.PictureStamp("lake"), lake);

  files = "written anew";
  EXPECT_NE(parser.PictureStamp("lake"), lake);
  files = "";
  for (const char* name : {"lake", "sky"}) EXPECT_EQ(parser.PictureStamp(name), "") << name;
  files = "any";
  for (const char* name : {"clip", "missing"}) EXPECT_EQ(parser.PictureStamp(name), "") << name;
}

}  // namespace
}  // namespace zadaradud
