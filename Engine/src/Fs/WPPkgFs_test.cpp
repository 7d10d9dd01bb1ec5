#include "Fs/WPPkgFs.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <map>

#include "Fs/VFS.h"
#include "Utils/Testing.h"

namespace zadaradud::fs {
namespace {

using ::testing::Contains;
using ::testing::IsEmpty;

std::string Number(std::uint32_t value) {
  return {static_cast<char>(value), static_cast<char>(value >> 8), static_cast<char>(value >> 16),
          static_cast<char>(value >> 24)};
}

std::string Text(const std::string& text) { return Number(text.size()) + text; }

class WPPkgFsTest : public ::testing::Test {
 protected:
  std::unique_ptr<WPPkgFs> Package(const std::string& bytes) {
    return WPPkgFs::CreatePkgFs(folder_.Write("scene.pkg", bytes));
  }
  static std::string Read(const std::unique_ptr<WPPkgFs>& package, std::string_view path) {
    const auto stream = package->Open(path);
    return stream ? stream->ReadAllStr() : "(none)";
  }

  testing::LogCapture log_;
  testing::TemporaryFolder folder_;
};

TEST_F(WPPkgFsTest, FindsExactNamesBeforeFoldedOnes) {
  const auto package =
      Package(Text("PKGV0001") + Number(4) + Text("a.json") + Number(0) + Number(3) + Text("A.JSON") + Number(3) +
              Number(3) + Text("x/empty") + Number(6) + Number(0) + Text("past") + Number(5) + Number(2) + "onetwo");
  ASSERT_TRUE(package);
  EXPECT_EQ(Read(package, "/a.json"), "one");
  EXPECT_EQ(Read(package, "/A.JSON"), "two");
  EXPECT_EQ(Read(package, "/A.json"), "one");
  EXPECT_EQ(Read(package, "/X/Empty"), "");
  for (const char* absent : {"a.json", "/", "/past", "/x", "/./a.json"}) EXPECT_EQ(Read(package, absent), "(none)");
  EXPECT_EQ(package->OpenW("/a.json"), nullptr);
  EXPECT_THAT(log_.Take(), Contains("1 package entry \"past\" lies outside the file, skipped"));
}

TEST_F(WPPkgFsTest, RefusesWhatIsNoPackage) {
  const std::string version = Text("PKGV0001");
  const std::pair<std::string, const char*> cases[] = {
      {"PK", "bad version text length"},
      {Number(0) + "PKGV", "bad version text length"},
      {Text(std::string(65, 'P')), "bad version text length"},
      {Number(9) + "PKGV0001", "truncated version text"},
      {version + "\1\0", "truncated header"},
      {version + Number(2) + std::string(23, 'x'), "entry count does not fit the file"},
      {version + Number(1u << 31), "entry count does not fit the file"},
      {version + Number(1) + Number(9) + "12345678", "the entry table is cut short"},
      {version + Number(1) + Number(0xffffffff) + "12345678", "the entry table is cut short"},
      {version + Number(1) + Text("12345") + Number(0), "the entry table is cut short"},
  };
  for (const auto& [bytes, reason] : cases) {
    EXPECT_EQ(Package(bytes), nullptr) << reason;
    EXPECT_EQ(log_.Take().back(), "1 package \"" + (folder_.path() / "scene.pkg").string() + "\" rejected: " + reason);
  }
  EXPECT_NE(Package(Text(std::string(64, 'P')) + Number(0)), nullptr);
}

TEST_F(WPPkgFsTest, StreamsStayInTheirWindow) {
  const auto package = Package(Text("PKGV0001") + Number(2) + Text("a") + Number(0) + Number(10) + Text("b") +
                               Number(10) + Number(4) + std::string("line\nab\0cd", 10) + "e\nfg");
  const auto stream = package->Open("/a");
  char line[32];
  EXPECT_STREQ(stream->Gets(line, sizeof line), "line\n");
  EXPECT_EQ(stream->Tell(), 5);
  EXPECT_EQ(stream->Read(line, 1), 1u);
  EXPECT_EQ(line[0], 'a');
  EXPECT_TRUE(stream->SeekCur(2));
  EXPECT_STREQ(stream->Gets(line, sizeof line), "cd");
  EXPECT_EQ(stream->Gets(line, sizeof line), nullptr);
  EXPECT_EQ(stream->Read(line, 1), 0u);
  EXPECT_FALSE(stream->SeekCur(1));
  EXPECT_TRUE(stream->SeekEnd(-10));
  EXPECT_EQ(stream->Read(line, sizeof line), 10u);
}

// Headers of the C++ library: a few hundred real files in nested folders, packed by somebody else's code.
TEST_F(WPPkgFsTest, ReadsAPackedFolderTreeAndSurvivesCuts) {
  const std::filesystem::path root = "/usr/include/c++";
  const std::string packed = folder_.path() / "tree.pkg";
  const std::string script = ZORVANE_TESTS "/pack.py";
  ASSERT_EQ(std::system(("python3 '" + script + "' " + root.string() + " " + packed).c_str()), 0);

  std::map<std::string, std::string> originals;
  for (const auto& each : std::filesystem::recursive_directory_iterator(root))
    if (each.is_regular_file())
      originals["/" + each.path().lexically_relative(root).string()] = testing::ReadFile(each.path());
  ASSERT_GT(originals.size(), 100u);

  VFS vfs;
  ASSERT_TRUE(vfs.Mount("/assets", WPPkgFs::CreatePkgFs(packed)));
  for (const auto& [path, content] : originals) ASSERT_EQ(vfs.Open("/assets" + path)->ReadAllStr(), content) << path;

  const std::uintmax_t whole = std::filesystem::file_size(packed);
  std::uintmax_t data = whole;
  for (const auto& [path, content] : originals) data -= content.size();
  int refused = 0;
  for (int cut = 199; cut >= 0; --cut) {
    // Half of the cuts go through the table, where a package is refused; the others through the files.
    const std::uintmax_t size = cut < 100 ? data * cut / 100 : data + (whole - data) * (cut - 100) / 100;
    std::filesystem::resize_file(packed, size);
    const auto package = WPPkgFs::CreatePkgFs(packed);
    refused += !package;
    if (!package) continue;
    std::uintmax_t end = data;
    for (const auto& [path, content] : originals) {
      end += content.size();
      ASSERT_EQ(package->Contains(path), end <= size) << path << " cut at " << size;
      ASSERT_TRUE(end > size || end + 100000 < size || Read(package, path) == content) << path;
    }
  }
  EXPECT_EQ(refused, 100);
}

}  // namespace
}  // namespace zadaradud::fs
