#include "Scene/Text/TextMesh.h"

#include <gmock/gmock.h>

#include "Scene/SceneMesh.h"
#include "Scene/Text/TestImages.h"
#include "Scene/Text/TextAtlasImages.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;

TEST(TextMesh, GrowsForMoreGlyphsAndKeepsItsArraysForFewer) {
  const auto mesh = MakeTextLayerMesh({});
  const SceneMesh::Submesh& glyphs = mesh->submeshes->at(kGlyphSlot);
  const auto write = [&mesh](std::size_t quads) {
    WriteTextGlyphs(*mesh, {.glyphs = std::vector<TextGlyphQuad>(quads)});
  };
  EXPECT_EQ(glyphs.indexArrays[0].DrawIndexCount(), 0u);

  write(65);
  const float* const storage = glyphs.vertexArrays[0].Data().data();
  const std::uint64_t revision = mesh->Revision();
  write(10);
  EXPECT_EQ(glyphs.indexArrays[0].DrawIndexCount(), 60u);
  EXPECT_GT(mesh->Revision(), revision);

  write(128);
  EXPECT_EQ(glyphs.vertexArrays[0].Data().data(), storage);
  EXPECT_EQ(glyphs.materialIndex, 1);
  const auto last = glyphs.indexArrays[0].Data().last(6);
  EXPECT_THAT(std::vector(last.begin(), last.end()), ElementsAre(508, 509, 510, 510, 509, 511));
}

// A letter and an emoji, by the parts of their quads in the order in which they are drawn.
TEST(TextMesh, PutsNoPartOverAnotherLetterUnlessTheShaderDrawsWholeGlyphs) {
  const TextGlyphBuild build{
      .distanceField = true, .glyphs = {{.x0 = 1}}, .colorGlyphs = {{.x0 = 2}}, .rims = {{.x0 = 1}, {.x0 = 2}}};
  const auto drawn = [&build](std::vector<std::string> defines) {
    const auto mesh = MakeTextLayerMesh({});
    for (std::size_t slot = 0; slot <= kColorGlyphSlot; ++slot) mesh->AddMaterial({.defines = defines});
    WriteTextGlyphs(*mesh, build);
    std::vector<std::pair<float, float>> quads;
    for (const std::size_t slot : {kGlyphSlot, kColorGlyphSlot}) {
      const SceneMesh::Submesh& submesh = mesh->submeshes->at(slot);
      for (std::size_t i = 0; i < submesh.indexArrays[0].DrawIndexCount() / 6; ++i) {
        const float* const vertex = &submesh.vertexArrays[0].Data()[4 * i * kFloatsPerTextVertex];
        quads.emplace_back(vertex[0], vertex[2]);
      }
    }
    return quads;
  };
  using Quads = std::vector<std::pair<float, float>>;
  EXPECT_EQ(drawn({"GLYPHPARTS", "MSDF"}), (Quads{{1, 2}, {2, 2}, {1, 1}, {2, 1}, {1, 0}, {2, 0}}));
  EXPECT_EQ(drawn({"MSDF"}), (Quads{{1, 0}, {2, 0}}));
}

TEST(TextAtlasImages, APictureIsPublishedOnceAndTheSameOneIsNotLookedAt) {
  const auto picture = [](std::uint8_t ink) {
    return TextAtlasPicture{8, 8, false, std::make_shared<std::vector<std::uint8_t>>(64, ink)};
  };
  testing::PublishedImages images;
  PublishedAtlases last;
  TextGlyphBuild build{.atlas = picture(1)};
  PublishTextAtlases(images, "a", build, last);
  EXPECT_EQ(images.Parse("runtime/text/a/atlas")->header.format, TextureFormat::R8);
  EXPECT_EQ(images.Parse("runtime/text/a/atlas_color")->header.imageWidth, 1);

  images.bytesCompared = 0;
  PublishTextAtlases(images, "a", build, last);
  EXPECT_LT(images.bytesCompared, 64u);
  build.atlas = picture(1);
  PublishTextAtlases(images, "a", build, last);
  EXPECT_EQ(images.written, 2);
  build.atlas = picture(2);
  PublishTextAtlases(images, "a", build, last);
  EXPECT_EQ(images.written, 3);
}

}  // namespace
}  // namespace zadaradud
