#include "Fs/VFS.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "Fs/CBinaryStream.h"
#include "Fs/PhysicalFs.h"
#include "Utils/Testing.h"

namespace zadaradud::fs {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsEmpty;

class VFSTest : public ::testing::Test {
 protected:
  // What the file space reads at a path; "(none)" when it has no such file.
  std::string Read(std::string_view path) {
    if (!vfs_.Locate(path)) return "(none)";
    return vfs_.Open(path)->ReadAllStr();
  }
  void Mount(const char* point, const testing::TemporaryFolder& folder, const char* name = "") {
    ASSERT_TRUE(vfs_.Mount(point, CreatePhysicalFs(folder.path().string(), false), name));
  }

  testing::LogCapture log_;
  testing::TemporaryFolder shared_, own_;
  VFS vfs_;
};

TEST_F(VFSTest, LaterMountsHideEarlierOnes) {
  shared_.Write("a.txt", "shared a");
  shared_.Write("deep/b.txt", "shared b");
  own_.Write("a.txt", "own a");
  Mount("/assets", shared_);
  Mount("/assets", own_);
  EXPECT_EQ(Read("/assets/a.txt"), "own a");
  EXPECT_EQ(Read("/assets/deep/b.txt"), "shared b");
  for (const char* absent : {"/assets", "/assets/", "/assetsx/a.txt", "assets/a.txt", "/assets/deep", ""})
    EXPECT_EQ(Read(absent), "(none)") << absent;
  EXPECT_THAT(log_.Take(), IsEmpty());
}

TEST_F(VFSTest, RefusesMountsThatCouldNeverMatch) {
  for (const char* point : {"", "/", "assets", "/assets/"})
    EXPECT_FALSE(vfs_.Mount(point, CreatePhysicalFs(own_.path().string(), false)));
  EXPECT_FALSE(vfs_.Mount("/assets", nullptr));
  EXPECT_TRUE(vfs_.mounts().empty());
  const auto lines = log_.Take();
  EXPECT_EQ(lines[3], "1 \"/assets/\" is not a valid mount point");
  EXPECT_EQ(lines[4], "1 can't mount a null file system at \"/assets\"");
}

TEST_F(VFSTest, ReportsMissingFilesToTheThreadsObserver) {
  Mount("/assets", own_);
  std::vector<std::string> missing;
  const MissingFileObserver observer = [&](std::string_view path) { missing.emplace_back(path); };
  t_missing_file_observer = &observer;
  EXPECT_EQ(vfs_.Open("/assets/gone.json"), nullptr);
  EXPECT_FALSE(vfs_.Locate("/assets/quiet.json"));
  t_missing_file_observer = nullptr;
  vfs_.Open("/assets/unobserved.json");
  EXPECT_THAT(missing, ElementsAre("/assets/gone.json"));
  EXPECT_EQ(log_.Take()[0], "1 not found \"/assets/gone.json\" in any mounted file system");
}

TEST_F(VFSTest, KeepsPathsInsideTheFolder) {
  own_.Write("x", "found");
  Mount("/assets/own", own_);
  EXPECT_EQ(Read("/assets/own/./x"), "found");
  const std::string up = "/assets/own/../" + own_.path().filename().string() + "/x";
  for (const std::string& path : {up, std::string("/assets/own//x"), std::string("/assets/own/x/"),
                                  std::string("/assets/own/x\0", 14), std::string("/assets/own/..")})
    EXPECT_EQ(Read(path), "(none)") << path;
}

// Wallpapers come from systems where "Materials/Sky.JSON" and "materials/sky.json" are one file.
TEST_F(VFSTest, FindsFilesWhateverTheirLetterCase) {
  own_.Write("Materials/Sky.json", "sky");
  own_.Write("Materials/both.json", "lower");
  own_.Write("Materials/BOTH.json", "upper");
  Mount("/assets", own_);
  EXPECT_EQ(Read("/assets/materials/./SKY.json"), "sky");
  EXPECT_EQ(Read("/assets/materials/both.json"), "lower");
  EXPECT_EQ(Read("/assets/materials/BOTH.json"), "upper");
  EXPECT_EQ(Read("/assets/materials/Both.json"), "upper");
  EXPECT_EQ(Read("/assets/materials/late.json"), "(none)");
  const auto changed = std::filesystem::last_write_time(own_.path() / "Materials");
  own_.Write("Materials/Late.json", "late");
  std::filesystem::last_write_time(own_.path() / "Materials", changed);  // as a file system with a coarse clock says
  EXPECT_EQ(Read("/assets/materials/late.json"), "late");

  ASSERT_TRUE(vfs_.OpenW("/assets/MATERIALS/sky.json")->Write("new", 3));
  EXPECT_EQ(testing::ReadFile(own_.path() / "Materials/Sky.json"), "new");
}

TEST_F(VFSTest, WritesAndRenamesInTheFolder) {
  Mount("/cache", own_, "cache");
  ASSERT_TRUE(vfs_.OpenW("/cache/a/b/c.tmp")->Write("program", 7));
  EXPECT_TRUE(vfs_.Rename("/cache/a/b/c.tmp", "/cache/a/b/c.json"));
  EXPECT_EQ(Read("/cache/a/b/c.json"), "program");

  own_.Write("d.tmp", "half");
  EXPECT_FALSE(vfs_.Rename("/cache/d.tmp", "/cache/a"));
  EXPECT_FALSE(std::filesystem::exists(own_.path() / "d.tmp"));
  EXPECT_FALSE(vfs_.Rename("/cache/a/b/c.json", "/assets/c.json"));
  EXPECT_THAT(log_.Take(), IsEmpty());

  EXPECT_EQ(vfs_.OpenW("/assets/x"), nullptr);
  EXPECT_EQ(vfs_.OpenW("/cache/a/b/c.json/d"), nullptr);
  const auto lines = log_.Take();
  EXPECT_EQ(lines[0], "1 no mounted file system covers \"/assets/x\" for writing");
  EXPECT_THAT(lines[1], HasSubstr("1 can't create the folder of \""));
}

TEST_F(VFSTest, OpensOnlyFoldersAsFileSystems) {
  const std::string file = own_.Write("file", ""), fresh = own_.path() / "new/deep";
  EXPECT_EQ(CreatePhysicalFs(file, true), nullptr);
  EXPECT_EQ(CreatePhysicalFs(fresh, false), nullptr);
  EXPECT_NE(CreatePhysicalFs(fresh, true), nullptr);
  EXPECT_EQ(CreatePhysicalFs(file + "/x", true), nullptr);
  EXPECT_THAT(log_.Take(), ElementsAre("1 \"" + file + "\" is not a folder", "1 \"" + fresh + "\" not exists",
                                       "1 mkdir \"" + file + "/x\" failed"));
}

TEST_F(VFSTest, StreamsSeekWithinTheFile) {
  const std::string file = own_.Write("lines", "one\ntwo\nthree");
  const auto stream = t_CreateCBinaryStream<IBinaryStream>(file, "rb");
  char line[8];
  EXPECT_STREQ(stream->Gets(line, sizeof line), "one\n");
  EXPECT_EQ(stream->Gets(line, 0), nullptr);
  EXPECT_EQ(stream->ReadAllStr(), "two\nthree");
  EXPECT_EQ(stream->ReadAllStr(), "");
  EXPECT_TRUE(stream->SeekEnd(-5));
  for (const std::int64_t far : {std::int64_t{-9}, std::int64_t{6}, std::numeric_limits<std::int64_t>::max()})
    EXPECT_FALSE(stream->SeekCur(far)) << far;
  EXPECT_EQ(stream->Tell(), 8);
  EXPECT_TRUE(stream->SeekSet(13));
  EXPECT_EQ(stream->Read(line, 1), 0u);

  const auto written = t_CreateCBinaryStream<IBinaryStreamW>(own_.path().string() + "/new", "wb+");
  EXPECT_TRUE(written->Write("12345", 5));
  EXPECT_EQ(written->Size(), 5);
  EXPECT_TRUE(written->SeekSet(1));
  EXPECT_EQ(written->ReadAllStr(), "2345");
  EXPECT_THAT(log_.Take(), IsEmpty());

  EXPECT_EQ(t_CreateCBinaryStream<IBinaryStream>(own_.path().string(), "rb"), nullptr);
  EXPECT_EQ(t_CreateCBinaryStream<IBinaryStream>("", "rb"), nullptr);
  EXPECT_THAT(log_.Take(), ElementsAre(HasSubstr("it is a folder, not a file"), HasSubstr("the path is empty")));
}

TEST_F(VFSTest, WritesThatDoNotFitAreReported) {
  if (!std::filesystem::exists("/dev/full")) GTEST_SKIP();
  EXPECT_FALSE(t_CreateCBinaryStream<IBinaryStreamW>("/dev/full", "wb+")->Write("x", 1));
}

}  // namespace
}  // namespace zadaradud::fs
