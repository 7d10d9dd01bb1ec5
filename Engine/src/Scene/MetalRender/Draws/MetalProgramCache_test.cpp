#include "Scene/MetalRender/Draws/MetalProgramCache.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <optional>
#include <thread>

#include "Scene/MetalRender/TestScene.h"
#include "Utils/Testing.h"

namespace zadaradud::metal {
namespace {

using namespace std::chrono_literals;
namespace files = std::filesystem;

constexpr auto kQuiet = 300ms;

class MetalProgramCacheTest : public ::testing::Test {
 protected:
  // The pipeline cache of one run of the program.
  std::unique_ptr<MetalProgramCache> start(std::chrono::milliseconds quiet = kQuiet) const {
    return std::make_unique<MetalProgramCache>(std::make_unique<PipelineArchives>("translator", quiet));
  }

  gpu::Ref<gpu::RenderPipeline> build(MetalProgramCache& cache, gpu::Format format, const std::string& folder,
                                      std::vector<SceneMetalStage> stages) {
    const MetalPipelineKey key{
        .programId = ProgramContentId(stages), .vertexLayoutId = VertexLayoutId(*vertices), .colorPixelFormat = format};
    return cache.pipelineFor(*device, key, stages, vertices, folder, error);
  }
  gpu::Ref<gpu::RenderPipeline> build(MetalProgramCache& cache, gpu::Format format, const std::string& folder) {
    return build(cache, format, folder, program->stages);
  }

  static void waitFor(MetalProgramCache& cache, std::uint64_t published) {
    for (int i = 0; i < 6000 && cache.archiveStatus().archivesPublished < published; ++i)
      std::this_thread::sleep_for(10ms);
  }

  gpu::Ref<gpu::Device> device = gpu::systemDevice();
  std::shared_ptr<const SceneMetalProgram> program = testing::PictureProgram();
  gpu::Ref<const gpu::VertexDesc> vertices = std::make_shared<gpu::VertexDesc>(
      gpu::VertexDesc{.attributes = {{.location = 0, .format = gpu::VertexFormat::Float3, .buffer = 30},
                                     {.location = 1, .format = gpu::VertexFormat::Float2, .offset = 12, .buffer = 30}},
                      .layouts = {{.buffer = 30, .stride = 20}}});
  std::string error;
};

TEST(PipelineArchiveFileName, TellsDeviceAndTranslatorApart) {
  EXPECT_EQ(PipelineArchiveFileName("Card (2 GB)", ""), "pipelines-Card--2-GB--14650fb0739d0383.metallib-archive");
  EXPECT_THAT(PipelineArchiveFileName("", "x"), ::testing::StartsWith("pipelines-device-"));
  EXPECT_NE(PipelineArchiveFileName("a", "1"), PipelineArchiveFileName("a", "2"));
}

TEST_F(MetalProgramCacheTest, ABurstOfPipelinesGivesOneFileThatTheNextRunReads) {
  std::optional<testing::TemporaryFolder> folder;
  std::string archives;
  std::unique_ptr<MetalProgramCache> cache;
  // A busy machine may draw out what is to be one burst, and then gets more time for it.
  auto quiet = kQuiet;
  for (bool burst = false; !burst; quiet *= 2) {
    cache = start(quiet);
    archives = folder.emplace().path() / "not" / "there yet";
    const auto begin = std::chrono::steady_clock::now();
    for (const gpu::Format format : {gpu::Format::RGBA8, gpu::Format::RGBA16F, gpu::Format::BGRA8})
      ASSERT_TRUE(build(*cache, format, archives)) << error;
    burst = std::chrono::steady_clock::now() - begin < quiet;
  }
  EXPECT_FALSE(cache->archiveStatus().archiveLoaded);
  waitFor(*cache, 1);
  std::this_thread::sleep_for(quiet);
  EXPECT_EQ(cache->archiveStatus().archivesPublished, 1u);
  EXPECT_EQ(cache->archiveStatus().pipelinesQueued, 3u);
  const auto count = std::distance(files::directory_iterator(archives), {});
  EXPECT_EQ(count, 1) << "nothing is left beside the file";

  cache = start();
  ASSERT_TRUE(build(*cache, gpu::Format::RGBA8, archives)) << error;
  EXPECT_TRUE(cache->archiveStatus().archiveLoaded);
}

TEST_F(MetalProgramCacheTest, ATruncatedFileIsReplaced) {
  const testing::TemporaryFolder folder;
  auto cache = start();
  ASSERT_TRUE(build(*cache, gpu::Format::RGBA8, folder.path()));
  waitFor(*cache, 1);
  const files::path file = files::directory_iterator(folder.path())->path();
  const auto whole = files::file_size(file);
  files::resize_file(file, whole / 2);

  cache = start();
  ASSERT_TRUE(build(*cache, gpu::Format::RGBA8, folder.path())) << error;
  EXPECT_FALSE(cache->archiveStatus().archiveLoaded);
  waitFor(*cache, 1);
  EXPECT_GE(files::file_size(file), whole / 2 + 1);

  cache = start();
  ASSERT_TRUE(build(*cache, gpu::Format::RGBA8, folder.path()));
  EXPECT_TRUE(cache->archiveStatus().archiveLoaded);
}

TEST_F(MetalProgramCacheTest, EqualPipelinesAreOneAndNeedNoFile) {
  const auto cache = start();
  const auto pipeline = build(*cache, gpu::Format::RGBA8, "");
  ASSERT_TRUE(pipeline) << error;
  EXPECT_EQ(build(*cache, gpu::Format::RGBA8, ""), pipeline);
  EXPECT_NE(build(*cache, gpu::Format::RGBA16F, ""), pipeline);
  EXPECT_EQ(cache->archiveStatus().pipelinesQueued, 0u);
}

TEST_F(MetalProgramCacheTest, TellsWhatAProgramLacks) {
  const auto cache = start();
  const std::vector<SceneMetalStage>& good = program->stages;
  EXPECT_FALSE(build(*cache, gpu::Format::RGBA8, "", {}));
  EXPECT_EQ(error, "a translated shader is missing a stage");
  EXPECT_FALSE(build(*cache, gpu::Format::RGBA8, "", {good[0], good[0]}));
  EXPECT_EQ(error, "a translated shader is missing a stage");

  SceneMetalStage broken = good[1];
  broken.source = "broken";
  broken.spirv = {1, 2, 3};
  EXPECT_FALSE(build(*cache, gpu::Format::RGBA8, "", {good[0], broken}));
  EXPECT_THAT(error, ::testing::StartsWith("a shader could not be compiled by Metal: "));

  // The text is known, but was compiled for another name.
  ASSERT_TRUE(build(*cache, gpu::Format::RGBA8, ""));
  SceneMetalStage renamed = good[1];
  renamed.entryPoint = "other";
  EXPECT_FALSE(build(*cache, gpu::Format::RGBA8, "", {good[0], renamed}));
  EXPECT_EQ(error, "a translated shader has no entry point named other");
}

}  // namespace
}  // namespace zadaradud::metal
