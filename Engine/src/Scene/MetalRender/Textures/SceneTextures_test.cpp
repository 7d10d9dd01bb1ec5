#include "Scene/MetalRender/Textures/SceneTextures.h"

#include <gmock/gmock.h>

#include "Scene/MetalRender/TestScene.h"

namespace zadaradud::metal {
namespace {

using testing::TestPicture;
using testing::TestScene;

// Pictures that are published while the scene runs, and files of one pixel.
struct Published : IImageParser {
  std::shared_ptr<Image> Parse(std::string_view name) override {
    const auto* const pixel = Find(pixels, name);
    if (!pixel) return nullptr;
    ++parsed;
    auto image = std::make_shared<Image>();
    image->stamp = stamp;
    image->header = ParseHeader(name);
    ImageData level;
    level.width = level.height = 1;
    level.byteSize = 4;
    level.pixels.reset(new std::uint8_t[4]);
    std::ranges::copy(*pixel, level.pixels.get());
    auto& slot = image->slots.emplace_back();
    slot.width = slot.height = 1;
    slot.levels.push_back(std::move(level));
    return image;
  }
  ImageHeader ParseHeader(std::string_view) override {
    ImageHeader header;
    header.textureWidth = header.textureHeight = 1;
    return header;
  }
  std::optional<std::uint64_t> PublishedRevision(std::string_view name) const override {
    return pixels.contains(std::string(name)) ? std::optional(revision) : std::nullopt;
  }
  std::string PictureStamp(std::string_view) const override { return stamp; }
  StringMap<std::array<std::uint8_t, 4>> pixels;
  std::string stamp;  // of all files
  std::uint64_t revision = 1;
  int parsed = 0;
};

class SceneTexturesTest : public ::testing::Test {
 protected:
  static std::array<std::uint8_t, 4> pixelOf(const gpu::Ref<gpu::Texture>& texture) {
    std::array<std::uint8_t, 4> pixel{};
    if (texture) texture->read({.width = 1, .height = 1}, 0, pixel.data(), 4, 4);
    return pixel;
  }

  Published& publish() {
    auto owned = std::make_unique<Published>();
    Published& published = *owned;
    scene.scene.imageSource = std::move(owned);
    return published;
  }

  GpuContext gpu{gpu::systemDevice(), nullptr};
  SceneTargets targets{gpu};
  MetalVideoTextures videos;
  SceneTextures textures{gpu, targets, videos}, otherRenderer{gpu, targets, videos};
  TestScene scene{4, 4};
};

TEST_F(SceneTexturesTest, ShareAPictureFileWithOtherRenderersAndWithTheNextGraph) {
  scene.addImage("sky", TestPicture::Filled(2, 2, {1, 2, 3, 4}));
  gpu::Ref<gpu::Sampler> sampler;
  std::weak_ptr<gpu::Texture> sky = textures.resolve(scene.scene, "sky", &sampler);
  EXPECT_EQ(pixelOf(sky.lock()), (std::array<std::uint8_t, 4>{1, 2, 3, 4}));
  EXPECT_TRUE(sampler);
  EXPECT_EQ(otherRenderer.resolve(scene.scene, "sky"), sky.lock());
  EXPECT_EQ(textures.resolve(scene.scene, "sky", nullptr, 5), sky.lock()) << "there is one picture only";
  otherRenderer.release();
  otherRenderer.releaseHeld();

  textures.release();
  EXPECT_EQ(textures.resolve(scene.scene, "sky"), sky.lock());
  textures.releaseHeld();
  EXPECT_FALSE(sky.expired());
  textures.release();
  textures.releaseHeld();
  EXPECT_TRUE(sky.expired());
}

TEST_F(SceneTexturesTest, ReadAFileAgainOnlyWhenItsPictureMayHaveChanged) {
  Published& source = publish();
  source.pixels = {{"sky", {1, 1, 1, 1}}};
  source.stamp = "dawn";
  SceneTexture& record = scene.scene.textures["sky"];
  int parsed = 0;
  const auto nextGraphReads = [&] {
    textures.release();
    const int first = pixelOf(textures.resolve(scene.scene, "sky"))[0];
    textures.releaseHeld();
    EXPECT_EQ(first, source.pixels["sky"][0]);
    return source.parsed != std::exchange(parsed, source.parsed);
  };
  EXPECT_TRUE(nextGraphReads());
  EXPECT_FALSE(nextGraphReads());

  source.pixels["sky"] = {2, 2, 2, 2};
  source.stamp = "noon";
  EXPECT_TRUE(nextGraphReads());
  record.spriteAnimated = true;
  EXPECT_TRUE(nextGraphReads()) << "only the first picture of the sheet was held";
  source.stamp = "";
  EXPECT_TRUE(nextGraphReads());
  source.pixels["sky"] = {3, 3, 3, 3};
  EXPECT_TRUE(nextGraphReads()) << "nobody can tell whether it is the same";
}

TEST_F(SceneTexturesTest, KnowWhatIsNoFile) {
  Published& source = publish();
  source.pixels = {{"_rt_nowhere", {}}, {"_alias_nowhere", {}}};
  for (const char* name : {"", "_rt_nowhere", "_alias_nowhere", "missing"})
    EXPECT_FALSE(textures.resolve(scene.scene, name)) << name;
  EXPECT_EQ(source.parsed, 0);
}

TEST_F(SceneTexturesTest, UploadAPublishedPictureWhenItChanges) {
  Published& source = publish();
  source.pixels = {{"title", {1, 1, 1, 255}}, {"$cover", {0, 0, 0, 0}}};
  ScenePassDescription pass;
  pass.textures = {"title", "file"};
  pass.coverImages = {"$cover"};
  textures.collectRuntimeImages(scene.scene, std::array{pass});
  textures.refreshRuntimeImages(scene.scene);
  textures.refreshRuntimeImages(scene.scene);
  EXPECT_EQ(source.parsed, 2) << "each once";
  EXPECT_EQ(pixelOf(textures.resolve(scene.scene, "title"))[0], 1);
  EXPECT_FALSE(textures.shownCover(pass, 0).texture) << "a blank pixel stands for no cover";

  source.pixels = {{"title", {2, 2, 2, 255}}, {"$cover", {9, 9, 9, 9}}};
  source.revision = 2;
  textures.refreshRuntimeImages(scene.scene);
  EXPECT_EQ(pixelOf(textures.resolve(scene.scene, "title"))[0], 2);
  EXPECT_EQ(pixelOf(textures.shownCover(pass, 0).texture)[0], 9);
  EXPECT_FALSE(textures.shownCover(pass, 1).texture);
}

TEST_F(SceneTexturesTest, FollowTheLightThatThrowsAPicture) {
  scene.addImage("leaves", TestPicture::Filled(2, 2, {5, 5, 5, 5}));
  auto& lights = scene.scene.lights;
  for (const char* cookie : {"leaves", "missing"}) lights.emplace_back(std::make_unique<SceneLight>())->cookie = cookie;
  textures.prepareLightCookies(scene.scene);
  EXPECT_EQ(pixelOf(textures.lightCookie().texture)[0], 0) << "no light, no picture";
  EXPECT_FALSE(textures.resolve(scene.scene, kLightCookieAlias));

  scene.scene.shadows.cookiesUsed = true;
  scene.scene.shadows.cookieLight = lights[0].get();
  textures.refreshLightCookie(scene.scene);
  EXPECT_EQ(pixelOf(textures.resolve(scene.scene, kLightCookieAlias))[0], 5);
  scene.scene.shadows.cookieLight = lights[1].get();
  textures.refreshLightCookie(scene.scene);
  EXPECT_EQ(pixelOf(textures.lightCookie().texture)[0], 0);
}

}  // namespace
}  // namespace zadaradud::metal
