#include "Scene/Parse/Materials/MaterialTextures.h"

#include <gmock/gmock.h>

#include "Scene/Parse/Layers/LayerObjectIndex.h"
#include "Scene/Parse/Materials/TestMaterials.h"
#include "Scene/Parse/Materials/UserTextures.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

using MaterialTexturesTest = testing::MaterialTest;

TEST_F(MaterialTexturesTest, NamesSayWhatASlotReads) {
  const LayerObjectIndex index = BuildLayerObjectIndex(
      nlohmann::json::parse(R"([{"id": 7, "name": "sea"}, {"id": 8, "name": "twin"}, {"id": 9, "name": "twin"}])"));
  g_parse_layer_index = &index;
  Scene& scene = *ctx_.scene;
  const std::uint32_t pixel = 0;
  static_cast<RuntimeImageSource&>(*scene.imageSource)
      .SetImage("_rt_published", 1, 1, TextureFormat::Rgba8, &pixel, sizeof pixel);
  scene.renderTargetAliases = {{"_alias_a", "_rt_default"}, {"_alias_b", "_alias_a"}};

  struct Case {
    const char* name;
    const char* bound;
    char kind;  // of a file, a target, a layer; or nothing
    bool logged = false;
    const char* shader = "plain";
    bool blends = false;
  };
  for (const Case& each : {Case{"sky", "sky", 'f'},
                           {"", "", 'n'},
                           {"sea", "_rt_link_7", 'l'},
                           {"twin", "", 'n', true},
                           {"_rt_imageLayerComposite_7_a", "_rt_link_7", 'l'},
                           {"_rt_published", "_rt_published", 'f'},
                           {"_rt_FullFrameBuffer", "_rt_default", 't'},
                           {"_rt_FullFrameBuffer", "_rt_behind", 't', false, "composelayer"},
                           {"_rt_FullFrameBuffer", "", 'n', false, "genericimage2"},
                           {"_rt_FullFrameBuffer", "_rt_default", 't', false, "genericimage2", true},
                           {"_alias_a", "_alias_a", 't'},
                           {"_alias_b", "", 'n', true},  // one step only
                           {"_alias_lightCookie", "", 'n', true},
                           {"_rt_shadowAtlas", "", 'n'},
                           {"_rt_gone", "", 'n', true}}) {
    SCOPED_TRACE(each.name);
    const ClassifiedTexture texture = ClassifyTexture(ctx_, each.name, each.shader, each.blends);
    EXPECT_EQ(texture.name, each.bound);
    EXPECT_EQ(texture.isFile, each.kind == 'f');
    EXPECT_EQ(texture.isRenderTarget, each.kind == 't');
    EXPECT_EQ(log_.Take().size(), each.logged ? 1u : 0u);
  }
  scene.shadows.cookiesUsed = true;
  EXPECT_TRUE(ClassifyTexture(ctx_, "_alias_lightCookie", "plain", false).isRenderTarget);
}

TEST_F(MaterialTexturesTest, AReflectionGetsItsTargetOnce) {
  ctx_.canvasWidth = 1;
  ctx_.canvasHeight = 300;
  ctx_.scene->reflectionContent = false;
  ctx_.scene->clearColor = {0.5, 0, 1};
  EXPECT_TRUE(ClassifyTexture(ctx_, "_rt_Reflection", "plain", false).isRenderTarget);
  const SceneRenderTarget& target = ctx_.scene->renderTargets.at("_rt_Reflection");
  EXPECT_EQ(std::pair(target.width, target.height), std::pair(2, 300));
  EXPECT_TRUE(target.screenBound && target.screenRoot && !target.hasDepth);
  EXPECT_EQ(target.clearColor.x(), 0.5f);
  EnsureSceneReflectionTarget(*ctx_.scene, 5, 5);
  EXPECT_EQ(target.width, 2);
}

TEST_F(MaterialTexturesTest, PaddingIsNoPartOfThePicture) {
  ImageHeader header{.textureWidth = 64, .textureHeight = 32, .imageWidth = 48, .imageHeight = 8};
  EXPECT_EQ(TextureGeometryOf(header).size.x(), 48);
  header.levelExceedsImage = true;
  EXPECT_EQ(TextureGeometryOf(header).size.x(), 64);
  EXPECT_EQ(TextureGeometryOf(header).pictureSize.y(), 8);
  EXPECT_EQ(TextureGeometryOf(header).scale.y(), 0.25f);
}

TEST_F(MaterialTexturesTest, ChosenTexturesReplaceTheMaterialsOwn) {
  assets_.Write("host.png", "x");
  const std::string host = assets_.folder() / "host.png";
  const auto nothing = std::optional<std::string>();
  for (const auto& [value, name] : {std::pair<std::string, std::optional<std::string>>{"materials/a/b.tex", "a/b"},
                                    {"a", "a"},
                                    {".tex", ".tex"},
                                    {"materials/", nothing},
                                    {"", nothing},
                                    {host, host},
                                    {host + ".gone", nothing},
                                    {"/etc/passwd", nothing}})
    EXPECT_EQ(TexturePropertyTextureName(value), name) << value;

  const PropertyMap properties{{"text", RuntimeScalarValue::String("chosen")},
                               {"number", RuntimeScalarValue::Float(1)}};
  const std::vector<wpscene::WPUserTexture> chosen{
      {"number", ""}, {"", ""}, {"text", "other"}, {"$mediaThumbnail", "system"}, {"text", ""}};
  std::vector<std::string> names{"a", "b", "c"};
  ApplySystemUserTextures(names, chosen, &properties, nullptr);
  EXPECT_THAT(names, ElementsAre("a", "b", "c", "$mediaThumbnail", "chosen"));
}

}  // namespace
}  // namespace zadaradud
