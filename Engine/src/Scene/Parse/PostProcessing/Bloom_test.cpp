#include "Scene/Parse/PostProcessing/Bloom.h"

#include <gmock/gmock.h>

#include "Fs/PhysicalFs.h"
#include "Scene/Parse/Materials/TestMaterials.h"
#include "Scene/Parse/PostProcessing/BloomBindings.h"
#include "Scene/Parse/PostProcessing/HdrBloom.h"
#include "Scene/Parse/wpscene/WPSceneGeneral.h"
#include "Scene/SceneNode.h"
#include "Scene/ScenePostProcess.h"

namespace zadaradud {
namespace {

using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::HasSubstr;

// With the engine's own materials, over which a test may put broken ones.
class BloomTest : public testing::MaterialTest {
 protected:
  BloomTest() : bindings_(std::make_shared<BloomBindings>(general_)) {
    vfs_.Mount("/assets", fs::CreatePhysicalFs(ZORVANE_TESTS "/../Assets", false));
    vfs_.Mount("/assets", fs::CreatePhysicalFs(assets_.folder().string(), false));
    ctx_.vfs = &vfs_;
    output().width = 1920;
    output().height = 1080;
  }

  SceneRenderTarget& output() { return ctx_.scene->renderTargets.at("_rt_default"); }
  bool Build(bool wanted = true) { return BuildBloom(ctx_, general_, wanted, bindings_); }
  std::vector<std::string> Steps() const {
    std::vector<std::string> steps;
    for (const auto& step : ctx_.scene->postProcess.back()->steps) {
      if (const auto* pass = std::get_if<ScenePostProcessPass>(&step))
        steps.push_back(pass->node->mesh->FirstMaterial()->name + " > " + pass->output);
      else
        steps.push_back("copy > " + std::get<ScenePostProcessCopy>(step).destination);
    }
    return steps;
  }
  std::vector<std::string> Targets() const {
    std::vector<std::string> names;
    for (const auto& target : ctx_.scene->renderTargets) names.push_back(target.first);
    std::ranges::sort(names);
    return names;
  }

  fs::VFS vfs_;
  wpscene::WPSceneGeneral general_;
  std::shared_ptr<BloomBindings> bindings_;
};

TEST_F(BloomTest, BrightPartsAreBlurredAndAddedToThePicture) {
  ASSERT_TRUE(Build());
  EXPECT_THAT(
      Steps(),
      ElementsAre("util/downsample_quarter_bloom > _rt_bloom_mip1", "util/downsample_eighth_blur_v > _rt_bloom_mip2",
                  "util/blur_h_bloom > _rt_bloom_blur", "util/combine_ldr > _rt_bloom_combine", "copy > _rt_default"));
  EXPECT_EQ(ctx_.scene->renderTargets.at("_rt_bloom_mip2").height, 135);

  bindings_->Set("bloomstrength", 3.0f);
  bindings_->Set("bloomhdrstrength", 9.0f);
  EXPECT_EQ(bindings_->material.lock()->constants.at("g_BloomStrength"), ShaderValue(3.0f));
}

TEST_F(BloomTest, AMissingMaterialCostsTheBloomAndNothingElse) {
  assets_.Write("materials/util/blur_h_bloom.json", "{}");
  ctx_.scene->renderTargets["_rt_bloom_mip1"].width = 5;
  EXPECT_FALSE(Build());
  EXPECT_TRUE(ctx_.scene->postProcess.empty());
  EXPECT_THAT(Targets(), ElementsAre("_rt_bloom_mip1", "_rt_default"));
  EXPECT_EQ(ctx_.scene->renderTargets.at("_rt_bloom_mip1").width, 5);
  EXPECT_THAT(log_.Take(), Contains(HasSubstr("cannot load bloom material blur_h_bloom")));

  ctx_.scene->hdr = true;
  assets_.Write("materials/util/hdr_upsample.json", "");
  EXPECT_THROW(Build(), std::runtime_error);
  EXPECT_THAT(Targets(), ElementsAre("_rt_bloom_mip1", "_rt_default"));
}

TEST_F(BloomTest, ChangingToHighDynamicRangeGivesBackWhatOnlyThePlainBloomUsed) {
  ASSERT_TRUE(Build());
  ctx_.scene->hdr = true;
  general_.bloomhdriterations = 3;
  ASSERT_TRUE(Build());
  EXPECT_EQ(Steps().size(), 7u);  // down three times, up twice, combined and copied
  EXPECT_THAT(Targets(),
              ElementsAre("_rt_bloom_combine", "_rt_default", "_rt_hdr_bloom_0", "_rt_hdr_bloom_1", "_rt_hdr_bloom_2"));
  EXPECT_EQ(ctx_.scene->renderTargets.at("_rt_hdr_bloom_2").height, 135);
  EXPECT_TRUE(ctx_.scene->hdrOutput);

  bindings_->Set("bloomhdrscatter", 2.0f);
  for (const auto& material : bindings_->scatterMaterials)
    EXPECT_EQ(material.lock()->constants.at("g_BloomScatter"), ShaderValue(2.0f));
  EXPECT_EQ(bindings_->material.lock()->constants.at("g_BloomStrength"), ShaderValue(general_.bloomhdrstrength / 3));
}

TEST_F(BloomTest, LevelsFollowTheSmallerSide) {
  const std::pair<int, int> cases[] = {{1, 1}, {3, 1}, {4, 2}, {200, 7}, {255, 7}, {256, 8}, {4000, 8}};
  for (const auto& [side, levels] : cases) {
    output().height = side;
    output().width = side + 9;
    EXPECT_EQ(HDRBloomLevels(16, *ctx_.scene), levels) << side;
  }
  EXPECT_EQ(HDRBloomLevels(-1, *ctx_.scene), 1);
}

}  // namespace
}  // namespace zadaradud
