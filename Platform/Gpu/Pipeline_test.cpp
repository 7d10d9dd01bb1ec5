// Libraries, pipelines, and the archive that carries them into the next run.
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "Platform/Gpu/TestDrawing.h"

namespace gpu {
namespace {

class PipelineTest : public DrawingTest {
 protected:
  RenderPipelineDesc desc(Format color = Format::RGBA8) {
    const auto library = testLibrary(*device);
    return {.vertex = library->function("fullScreen"), .fragment = library->function("sample"), .color = color};
  }
  std::string error;
};

TEST_F(PipelineTest, LibrariesSayWhatIsWrongWithThem) {
  EXPECT_FALSE(testLibrary(*device)->function("nobody"));
  auto damaged = code(Sample_frag);
  damaged.resize(damaged.size() / 2);
  for (const auto& [entries, text] : {std::pair<std::vector<EntryPoint>, const char*>{{}, "no code"},
                                      {{{"main", Stage::Fragment, damaged}}, "main"},
                                      {{{"main", Stage::Vertex, code(Sample_frag)}}, "no function for this stage"},
                                      {{{"main", Stage::Fragment, {1, 2, 3}}}, "main"}}) {
    error.clear();
    EXPECT_FALSE(device->makeLibrary({.text = "x", .entries = entries}, error));
    EXPECT_NE(error.find(text), std::string::npos) << error;
  }
}

TEST_F(PipelineTest, PipelinesNeedTheirStages) {
  auto incomplete = desc();
  incomplete.vertex = nullptr;
  EXPECT_FALSE(device->makePipeline(incomplete, error));
  EXPECT_FALSE(error.empty());
  auto many = desc();
  many.samples = 64;
  EXPECT_FALSE(device->makePipeline(many, error));
  EXPECT_FALSE(device->makePipeline(testLibrary(*device)->function("sample"), error)) << "computes nothing";
}

class ArchiveTest : public PipelineTest {
 protected:
  void SetUp() override {
    PipelineTest::SetUp();
    // A second process that runs the same test uses the same file.
    const auto path = std::filesystem::temp_directory_path() / ("zorvane-archive-" + std::to_string(getpid()));
    setenv("ZORVANE_TEST_ARCHIVE", path.c_str(), 0);
    file = std::getenv("ZORVANE_TEST_ARCHIVE");
  }
  void TearDown() override {
    std::filesystem::remove(file);
    unsetenv("ZORVANE_TEST_ARCHIVE");
  }

  bool collect() {
    const auto archive = device->makeArchive("", error);
    return archive && archive->add(desc(), error) && archive->save(file, error);
  }

  std::string file;
};

TEST_F(ArchiveTest, FindsWhatAnotherProcessCollected) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // a program started anew, which runs this test up to its own end
  EXPECT_EXIT(std::_Exit(collect() ? 0 : 1), testing::ExitedWithCode(0), "");
  const auto archive = device->makeArchive(file, error);
  ASSERT_TRUE(archive) << error;
  auto known = desc(), unknown = desc(Format::BGRA8);
  known.archives = unknown.archives = {archive};
  ASSERT_TRUE(device->makePipeline(known, error));
  EXPECT_EQ(archive->hits(), 1u);
  ASSERT_TRUE(device->makePipeline(unknown, error));
  EXPECT_EQ(archive->hits(), 1u);
}

TEST_F(ArchiveTest, TakesPipelinesTwiceButNothingIncomplete) {
  const auto archive = device->makeArchive("", error);
  ASSERT_TRUE(archive);
  EXPECT_TRUE(archive->add(desc(), error));
  EXPECT_TRUE(archive->add(desc(), error));
  EXPECT_FALSE(archive->add({}, error));
  EXPECT_FALSE(archive->save("/nowhere/archive", error));
}

TEST_F(ArchiveTest, OnlyWholeFilesAreOpened) {
  EXPECT_FALSE(device->makeArchive(file, error)) << "there is none yet";
  EXPECT_FALSE(device->makeArchive("/tmp", error)) << "a folder cannot be read, as a failing disk";
  ASSERT_TRUE(collect()) << error;
  ASSERT_TRUE(device->makeArchive(file, error)) << error;
  std::ifstream saved(file, std::ios::binary);
  const std::string whole(std::istreambuf_iterator<char>(saved), {});
  // One changed byte anywhere, or a missing end.
  for (const size_t at : {size_t(0), size_t(10), whole.size() / 2, whole.size() - 1, whole.size()}) {
    std::string damaged = whole;
    at < whole.size() ? void(damaged[at] ^= 1) : damaged.resize(whole.size() - 9);
    std::ofstream(file, std::ios::binary | std::ios::trunc) << damaged;
    error.clear();
    EXPECT_FALSE(device->makeArchive(file, error)) << at;
    EXPECT_FALSE(error.empty());
  }
}

}  // namespace
}  // namespace gpu
