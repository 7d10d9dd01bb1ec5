#include "Scene/Text/Emission/TextEmissionImage.h"

#include <gtest/gtest.h>

#include <utility>

#include "Scene/Particle/Pictures/ParticleLayerImageSource.h"
#include "Scene/Scene.h"
#include "Scene/SceneMesh.h"
#include "Scene/SceneNode.h"
#include "Scene/Text/Emission/ParticleTextImageSource.h"
#include "Scene/Text/TestImages.h"
#include "Scene/Text/TextMesh.h"

namespace zadaradud {
namespace {

const TextLayerRenderFrame kFrame{{-32, 32, -32, 32}, {64, 64}, {}};

Vector4i PixelOf(const Image& image, int x, int y) {
  const std::uint8_t* const p = &image.slots[0].levels[0].pixels[4 * (y * image.header.imageWidth + x)];
  return {p[0], p[1], p[2], p[3]};
}

TEST(TextEmissionImage, BlendsGlyphsAsTheGpuDoesIntoAnEmptyTarget) {
  testing::PublishedImages images;
  const std::uint8_t half = 128;
  images.SetImage("atlas", 1, 1, TextureFormat::R8, &half, 1);
  // The top left quarter, and a quad that shows nothing of the atlas.
  const auto mesh = MakeTextLayerMesh({});
  WriteTextGlyphs(*mesh, {.glyphs = {{-32, 0, 0, 32, 0, 0, 1, 1}, {-32, -32, 32, 32, 0, 0, 0, 1}}});
  mesh->materials.resize(1);
  mesh->AddMaterial({.textures = {"atlas"}, .constants = {{"g_Color4", {1, 0.5f, 0, 1}}}});

  const auto image = RenderTextEmissionImage(*mesh, images, kFrame, false, {}, 16, 16, nullptr);
  EXPECT_EQ(PixelOf(*image, 3, 3), (Vector4i{128, 64, 0, 64}));
  EXPECT_EQ(PixelOf(*image, 3, 12), Vector4i{});
  EXPECT_EQ(PixelOf(*image, 12, 3), Vector4i{});

  const SceneMaterial background{.constants = {{"g_Color", {0, 0, 1}}, {"g_Alpha", 0.5f}}};
  EXPECT_EQ(PixelOf(*RenderTextEmissionImage(*mesh, images, kFrame, false, {}, 16, 16, &background), 12, 12),
            (Vector4i{0, 0, 128, 64}));
  EXPECT_FALSE(RenderTextEmissionImage(*mesh, images, kFrame, false, {}, 961, 16, nullptr));
  EXPECT_FALSE(RenderTextEmissionImage(*mesh, images, {{}, {INFINITY, 4}, {}}, false, {}, 16, 16, nullptr));
}

TEST(ParticleTextImageSource, AsksForAQuarterOfTheCardWhileTheLayerLives) {
  const Scene scene;
  auto node = std::make_shared<SceneNode>();
  Vector2f card;
  Vector2i asked;
  const auto source = MakeParticleTextImageSource(
      scene, node,
      [&card] {
        return TextLayerRenderFrame{{}, card, {}};
      },
      [&asked](std::uint32_t width, std::uint32_t height) {
        asked = {static_cast<int>(width), static_cast<int>(height)};
        return nullptr;
      });
  const std::pair<Vector2f, Vector2i> cases[] = {{{1000, 200}, {250, 50}}, {{7680, 100}, {960, 12}}, {{3, 3}, {1, 1}}};
  double time = 0;
  for (const auto& [size, picture] : cases) {
    card = size;
    source->Prepare(time += 2, true);
    EXPECT_EQ(asked, picture);
  }
  node.reset();
  source->Prepare(time += 2, true);
  EXPECT_FALSE(source->enabled);
}

}  // namespace
}  // namespace zadaradud
