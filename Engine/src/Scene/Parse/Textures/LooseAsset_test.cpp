#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Fs/CBinaryStream.h"
#include "Fs/WPPkgFs.h"
#include "Scene/Parse/Textures/LooseFile.h"
#include "Scene/Parse/Textures/TestTextures.h"
#include "Scene/Parse/Textures/WPTexImageParser.h"
#include "Scene/Parse/Textures/WPVideoCache.h"
#include "Scene/Parse/wpscene/TestAssets.h"

namespace zadaradud {
namespace {

using testing::BytesOf;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using testing::OutputOf;

std::string Resolved(const testing::TestAssets& assets, std::string_view name) {
  const auto file = ResolveLooseFile(&assets.vfs(), name);
  return file ? file->path : "(none)";
}

TEST(LooseFile, IsFoundWithAndWithoutItsExtension) {
  const testing::TestAssets assets(
      {{"materials/a.png", "x"}, {"a.jpg", "x"}, {"b.PNG", "x"}, {"b.txt", "x"}, {"dir.png/c.mp4", "x"}});
  EXPECT_EQ(Resolved(assets, "a"), "/assets/materials/a.png");
  EXPECT_EQ(Resolved(assets, "a.jpg"), "/assets/a.jpg");
  EXPECT_EQ(Resolved(assets, "b.PNG"), "/assets/b.PNG");
  EXPECT_EQ(Resolved(assets, "dir.png/c"), "/assets/dir.png/c.mp4");
  for (const char* none : {"b.txt", "c", "", ".png"}) EXPECT_EQ(Resolved(assets, none), "(none)") << none;

  const std::string host = assets.folder() / "b.PNG";
  EXPECT_EQ(Resolved(assets, host), host);
  for (const std::string& unreadable : {std::string("b.PNG"), (assets.folder() / "dir.png").string(),
                                        (assets.folder() / "b.txt").string(), host + std::string("\0.png", 5)})
    EXPECT_FALSE(HostLooseAssetIsReadable(unreadable)) << unreadable;
}

// The picture as a camera stores it, with a note of how to turn it.
std::string WithOrientation(const std::string& jpeg, char orientation, char type = 3) {
  std::string exif(
      "\xff\xe1\0\x22"
      "Exif\0\0"
      "MM\0*\0\0\0\x08"
      "\0\1"
      "\x01\x12\0\0\0\0\0\1\0\0\0\0"
      "\0\0\0\0",
      36);
  exif[23] = type;
  exif[29] = orientation;
  return jpeg.substr(0, 2) + exif + jpeg.substr(2);
}

TEST(LooseAsset, PhotographsStandUpright) {
  const testing::LogCapture quiet;
  testing::TestAssets assets;
  WPTexImageParser parser(&assets.vfs());
  const std::string jpeg =
      OutputOf("convert -size 40x30 gradient:red-blue -fill white -draw 'rectangle 2,2 16,8' jpeg:-");
  for (char orientation = 1; orientation <= 8; ++orientation) {
    SCOPED_TRACE(static_cast<int>(orientation));
    assets.Write("photo.jpg", WithOrientation(jpeg, orientation));
    const auto image = parser.Parse("photo");
    ASSERT_TRUE(image);
    EXPECT_EQ(image->slots[0].width, orientation > 4 ? 30 : 40);
    EXPECT_EQ(parser.ParseHeader("photo").textureWidth, image->slots[0].width);
    const std::string upright =
        OutputOf("convert " + (assets.folder() / "photo.jpg").string() + " -auto-orient -depth 8 rgba:-");
    EXPECT_LT(testing::MeanDifference(BytesOf(image->slots[0].levels[0]), upright), 1);
  }
  for (const std::string& asItIs : {WithOrientation(jpeg, 9), WithOrientation(jpeg, 6, 4)}) {
    assets.Write("photo.jpg", asItIs);
    EXPECT_EQ(parser.Parse("photo")->slots[0].width, 40);
  }
  const std::string whole = WithOrientation(jpeg, 6);
  for (std::size_t size = 0; size < 60; ++size) {
    assets.Write("photo.jpg", whole.substr(0, size));
    EXPECT_FALSE(parser.Parse("photo"));
    parser.ParseHeader("photo");
  }
}

TEST(LooseAsset, PhotographsWithImpossibleTablesAreRefused) {
  const testing::LogCapture quiet;
  testing::TestAssets assets;
  WPTexImageParser parser(&assets.vfs());
  const std::string jpeg = OutputOf("convert -size 40x30 -seed 1 plasma:red-blue jpeg:-");
  // One more Huffman table, which the picture doesn't use, with 255 codes of each of the longest lengths.
  const auto withCodes = [&](int lengths, const char* before) {
    const int codes = 255 * lengths, length = 2 + 17 + codes;
    const std::string table = std::string("\xff\xc4") + static_cast<char>(length >> 8) + static_cast<char>(length) +
                              '\x13' + std::string(16 - lengths, 0) + std::string(lengths, '\xff') +
                              std::string(codes, 0);
    return std::string(jpeg).insert(jpeg.find(before), table);
  };
  // Who only asks for the size reads the tables before it; fill bytes may stand before any marker, also the first.
  for (const char* before : {"\xff\xda", "\xff\xc0"}) {
    for (const std::string fill : {"", "\xff"}) {
      for (const int lengths : {1, 2, 8}) {
        SCOPED_TRACE(::testing::PrintToString(std::tuple(before, fill, lengths)));
        assets.Write("photo.jpg", fill + withCodes(lengths, before));
        EXPECT_EQ(parser.Parse("photo") != nullptr, lengths == 1);
        EXPECT_EQ(parser.ParseHeader("photo").textureWidth, lengths == 1 ? 40 : 0);
      }
    }
  }
}

TEST(LooseAsset, PhotographsAreMeasuredBehindMegabytesOfNotes) {
  std::string jpeg = OutputOf("convert -size 40x30 xc:red jpeg:-");
  for (int i = 0; i < 20; ++i) jpeg.insert(2, "\xff\xfe\xff\xff" + std::string(0xffff - 2, 'x'));
  const testing::TestAssets assets({{"photo.jpg", WithOrientation(jpeg, 6)}});
  const ImageHeader header = WPTexImageParser(&assets.vfs()).ParseHeader("photo");
  EXPECT_EQ(std::pair(header.textureWidth, header.textureHeight), std::pair(30, 40));
}

TEST(LooseAsset, BitmapsMayBeginWithTheirTopRow) {
  // 1 x -2 pixels of 24 bits: red, then blue.
  const std::string head("BM\0\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\1\0\0\0\xfe\xff\xff\xff\1\0\x18", 29);
  const testing::TestAssets assets({{"shot.bmp", head + std::string(25, 0) + std::string("\0\0\xff\0\xff\0\0\0", 8)}});
  WPTexImageParser parser(&assets.vfs());
  EXPECT_EQ(parser.ParseHeader("shot").textureHeight, 2);
  const auto image = parser.Parse("shot");
  ASSERT_TRUE(image);
  EXPECT_EQ(BytesOf(image->slots[0].levels[0]), std::string("\xff\0\0\xff\0\0\xff\xff", 8));
}

TEST(LooseAsset, WhatCannotBeShownIsLoggedOnce) {
  testing::LogCapture log;
  const std::string tooLarge("\0\0\2\0\0\0\0\0\0\0\0\0\0\x20\0\x20\x18\0", 18);  // 8192 x 8192 pixels, and none of them
  const std::string noHeight =
      std::string("BM\0\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\4\0\0\0\0\0\0\0\1\0\x18", 29) + std::string(99, 0);
  const testing::TestAssets assets(
      {{"bad.png", "x"}, {"large.tga", tooLarge}, {"flat.bmp", noHeight}, {"empty.png", ""}, {"clip.mp4", "clip"}});
  WPTexImageParser parser(&assets.vfs());
  std::vector<std::string> missing;
  const fs::MissingFileObserver observer = [&](std::string_view path) { missing.emplace_back(path); };
  fs::t_missing_file_observer = &observer;
  for (const char* name : {"bad", "empty", "clip", "gone"}) {
    EXPECT_FALSE(parser.Parse(name));
    EXPECT_EQ(parser.ParseHeader(name).textureWidth, 0);
  }
  for (const char* name : {"large", "flat"}) EXPECT_FALSE(parser.Parse(name));
  fs::t_missing_file_observer = nullptr;
  EXPECT_THAT(log.Take(), ElementsAre("1 texture \"bad\": the picture does not decode",
                                      "1 texture \"clip\": the clip cannot be read", "1 texture \"gone\" not found",
                                      "1 texture \"large\": the picture does not decode",
                                      "1 texture \"flat\": the picture does not decode"));
  EXPECT_THAT(missing, ElementsAre("/assets/materials/gone", "/assets/materials/gone"));
}

class ClipCacheTest : public ::testing::Test {
 protected:
  ClipCacheTest() { setenv("XDG_CACHE_HOME", caches_.path().c_str(), 1); }
  ~ClipCacheTest() override { unsetenv("XDG_CACHE_HOME"); }

  std::string Cache(const std::string& content, std::string_view extension = ".mp4") {
    const auto stream = fs::t_CreateCBinaryStream<fs::IBinaryStream>(files_.Write("clip", content), "rb");
    return CacheVideoByContent(*stream, extension);
  }
  std::size_t FilesInCache() const {
    const std::filesystem::directory_iterator files(folder_);
    return static_cast<std::size_t>(std::distance(begin(files), end(files)));
  }

  testing::LogCapture log_;
  testing::TemporaryFolder caches_, files_;
  const std::filesystem::path folder_ = caches_.path() / "zorvane" / "clips";
};

TEST_F(ClipCacheTest, CopiesEachContentOnceIntoAPrivateFolder) {
  const std::string content(3 << 20, 'v'), copy = Cache(content);
  const std::string digest = OutputOf("sha1sum < " + (files_.path() / "clip").string()).substr(0, 40);
  EXPECT_EQ(copy, folder_ / ("zorvane-video-" + digest + ".mp4"));
  EXPECT_EQ(testing::ReadFile(copy), content);
  EXPECT_EQ(std::filesystem::status(folder_).permissions(), std::filesystem::perms::owner_all);

  const auto written = std::filesystem::last_write_time(copy);
  EXPECT_EQ(Cache(content), copy);
  EXPECT_EQ(std::filesystem::last_write_time(copy), written);
  std::filesystem::resize_file(copy, 5);
  EXPECT_EQ(Cache(content), copy);
  EXPECT_EQ(testing::ReadFile(copy), content);
  EXPECT_EQ(FilesInCache(), 1);
  EXPECT_EQ(Cache(""), "");
}

TEST_F(ClipCacheTest, RefusesAFolderThatOthersCouldWriteTo) {
  std::filesystem::create_directories(folder_);
  std::filesystem::permissions(folder_, std::filesystem::perms::all);
  EXPECT_EQ(Cache("clip"), "");
  EXPECT_EQ(FilesInCache(), 0);
  EXPECT_THAT(log_.Take(),
              ElementsAre("1 video cache: \"" + folder_.string() + "\" is not a private folder of this user"));
}

TEST_F(ClipCacheTest, ClipsOfPackagesAreCopiedAndThoseOfFoldersPlayedInPlace) {
  testing::TestAssets assets;
  assets.Write("materials/clip.mp4", "moving");
  const std::string package = files_.path() / "scene.pkg";
  OutputOf("python3 '" ZORVANE_TESTS "/pack.py' " + assets.folder().string() + " " + package);
  fs::VFS packed;
  packed.Mount("/assets", fs::WPPkgFs::CreatePkgFs(package));
  const ClipProbe probe = [](const std::shared_ptr<media::ByteSource>& clip, std::string*) {
    return clip->size() == 6 ? std::optional(ClipFacts{64, 36, 1.5}) : std::nullopt;
  };

  const auto copied = WPTexImageParser(&packed, probe).Parse("clip"),
             inPlace = WPTexImageParser(&assets.vfs(), probe).Parse("clip");
  ASSERT_TRUE(copied && inPlace);
  EXPECT_EQ(std::filesystem::path(copied->clipPath).parent_path(), folder_);
  EXPECT_EQ(testing::ReadFile(copied->clipPath), "moving");
  EXPECT_EQ(inPlace->clipPath, assets.folder() / "materials/clip.mp4");
  for (const auto& image : {copied, inPlace}) {
    EXPECT_TRUE(image->header.isClip);
    EXPECT_EQ(image->header.textureWidth, 64);
    EXPECT_EQ(image->header.clipDuration, 1.5);
    EXPECT_THAT(image->slots, IsEmpty());
  }
}

}  // namespace
}  // namespace zadaradud
