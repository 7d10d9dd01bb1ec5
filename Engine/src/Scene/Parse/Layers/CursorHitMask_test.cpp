#include <gmock/gmock.h>

#include "Runtime/Layers/LayerTransforms.h"
#include "Scene/Parse/Layers/EntryPlan.h"
#include "Scene/Parse/Layers/ImageLayer.h"
#include "Scene/Parse/Materials/TestMaterials.h"
#include "Scene/Parse/Textures/TestTextures.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;

class CursorHitMaskTest : public testing::MaterialTest {
 protected:
  CursorHitMaskTest() { GiveRuntime(); }

  const NodeHitMask* MaskOf(const std::string& texture, bool handlesCursor = true, bool drawn = false) {
    const nlohmann::json object;
    const EntryPlan plan{.name = texture};
    ImageLayer layer{.json = object, .plan = plan};
    layer.handlesCursor = handlesCursor;
    layer.object.material.textures = {texture};
    if (drawn) layer.materials = {std::make_shared<SceneMaterial>(SceneMaterial{.textures = {texture}})};
    RegisterCursorHitMask(ctx_, layer);
    for (const auto& work : std::exchange(ctx_.finishWork, {})) work();
    return ctx_.scene->runtime->layers->HitMask(texture);
  }
};

TEST_F(CursorHitMaskTest, IsASmallCopyOfThePicturesAlpha) {
  assets_.Write("materials/half.png",
                testing::OutputOf("convert -size 500x500 xc:red xc:none +append png32:-"));  // solid on the left
  EXPECT_EQ(MaskOf("half", false), nullptr);
  const NodeHitMask* mask = MaskOf("half");
  ASSERT_TRUE(mask);
  EXPECT_EQ(mask->width, 250u);
  EXPECT_EQ(mask->height, 125u);
  ASSERT_EQ(mask->cells.size(), 250u * 125u);
  for (std::size_t i = 0; i < mask->cells.size(); ++i) ASSERT_EQ(mask->cells[i], i % 250 < 125 ? 255 : 0) << i;
}

TEST_F(CursorHitMaskTest, ComesWithThePictureThatIsDrawn) {
  assets_.Write("materials/card.png", testing::OutputOf("convert -size 4x4 xc:red png32:-"));
  EXPECT_EQ(MaskOf("card", true, true), nullptr);
  ctx_.scene->imageSource->Parse("card");
  EXPECT_TRUE(ctx_.scene->runtime->layers->HitMask("card"));
}

TEST_F(CursorHitMaskTest, ReadsBlocks) {
  // Texel after texel, alpha 0 to 15 of 15; and between 250 and 10 by codes 0 to 7, twice.
  const std::string colours(8, '\0');
  const std::string dxt3 = "\x10\x32\x54\x76\x98\xba\xdc\xfe" + colours;
  const std::string dxt5 = "\xfa\x0a\x88\xc6\xfa\x88\xc6\xfa" + colours;
  const auto write = [this](const std::string& name, std::int32_t format, const std::string& block) {
    testing::TexFile file;
    file.format = format;
    file.pictures = {{{4, 4, block}}};
    assets_.Write("materials/" + name + ".tex", file.Bytes());
  };
  write("plain", 6, dxt3);
  write("interpolated", 4, dxt5);
  const NodeHitMask* plain = MaskOf("plain");
  ASSERT_TRUE(plain);
  EXPECT_THAT(plain->cells, ElementsAre(0, 17, 34, 51, 68, 85, 102, 119, 136, 153, 170, 187, 204, 221, 238, 255));
  const NodeHitMask* interpolated = MaskOf("interpolated");
  ASSERT_TRUE(interpolated);
  EXPECT_THAT(interpolated->cells,
              ElementsAre(250, 10, 215, 181, 147, 112, 78, 44, 250, 10, 215, 181, 147, 112, 78, 44));
}

}  // namespace
}  // namespace zadaradud
