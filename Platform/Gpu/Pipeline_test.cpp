// Libraries, pipelines, and the archive that carries them into the next run.
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "Platform/Gpu/DrawingTest.h"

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

// Runs in a process of its own, started by the next test.
TEST_F(PipelineTest, DISABLED_FindsWhatAnotherProcessArchived) {
  const auto archive = device->makeArchive(std::getenv("ZORVANE_TEST_ARCHIVE"), error);
  ASSERT_TRUE(archive) << error;
  auto known = desc(), unknown = desc(Format::BGRA8);
  known.archives = unknown.archives = {archive};
  ASSERT_TRUE(device->makePipeline(known, error));
  EXPECT_EQ(archive->hits(), 1u);
  ASSERT_TRUE(device->makePipeline(unknown, error));
  EXPECT_EQ(archive->hits(), 1u);
}

TEST_F(PipelineTest, AnotherProcessFindsArchivedPipelines) {
  const auto path = std::filesystem::temp_directory_path() / ("zorvane-archive-" + std::to_string(getpid()));
  EXPECT_FALSE(device->makeArchive(path, error)) << "there is none yet";
  auto archive = device->makeArchive("", error);
  ASSERT_TRUE(archive);
  EXPECT_TRUE(archive->add(desc(), error));
  EXPECT_TRUE(archive->add(desc(), error));
  EXPECT_FALSE(archive->add({}, error));
  ASSERT_TRUE(archive->save(path, error)) << error;
  EXPECT_FALSE(archive->save("/nowhere/archive", error));

  setenv("ZORVANE_TEST_ARCHIVE", path.c_str(), 1);
  const auto self = std::filesystem::read_symlink("/proc/self/exe").string();
  EXPECT_EQ(
      std::system((self + " --gtest_also_run_disabled_tests --gtest_filter=*DISABLED_FindsWhat* >/dev/null").c_str()),
      0);

  // One changed byte anywhere, or a missing end, and the file is refused.
  std::ifstream file(path, std::ios::binary);
  const std::string whole(std::istreambuf_iterator<char>(file), {});
  for (const size_t at : {size_t(0), size_t(10), whole.size() / 2, whole.size() - 1, whole.size()}) {
    std::string damaged = whole;
    at < whole.size() ? void(damaged[at] ^= 1) : damaged.resize(whole.size() - 9);
    std::ofstream(path, std::ios::binary | std::ios::trunc) << damaged;
    error.clear();
    EXPECT_FALSE(device->makeArchive(path, error)) << at;
    EXPECT_FALSE(error.empty());
  }
  std::filesystem::remove(path);
}

}  // namespace
}  // namespace gpu
