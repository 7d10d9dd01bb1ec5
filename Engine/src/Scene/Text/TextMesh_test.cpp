#include "Scene/Text/TextMesh.h"

#include <gmock/gmock.h>

#include "Scene/SceneMesh.h"
#include "Scene/Text/TestImages.h"
#include "Scene/Text/TextAtlasImages.h"

namespace zadaradud {
namespace {

using ::testing::ElementsAre;

TEST(TextMesh, GrowsForMoreGlyphsAndKeepsItsArraysForFewer) {
  const auto mesh = MakeTextLayerMesh({}, {});
  const SceneMesh::Submesh& glyphs = mesh->submeshes->at(kGlyphSlot);
  EXPECT_EQ(glyphs.indexArrays[0].DrawIndexCount(), 0u);

  WriteTextGlyphSubmesh(*mesh, kGlyphSlot, std::vector<TextGlyphQuad>(65));
  const float* const storage = glyphs.vertexArrays[0].Data().data();
  const std::uint64_t revision = mesh->Revision();
  WriteTextGlyphSubmesh(*mesh, kGlyphSlot, std::vector<TextGlyphQuad>(10));
  EXPECT_EQ(glyphs.indexArrays[0].DrawIndexCount(), 60u);
  EXPECT_GT(mesh->Revision(), revision);

  WriteTextGlyphSubmesh(*mesh, kGlyphSlot, std::vector<TextGlyphQuad>(128));
  EXPECT_EQ(glyphs.vertexArrays[0].Data().data(), storage);
  EXPECT_EQ(glyphs.materialIndex, 1);
  const auto last = glyphs.indexArrays[0].Data().last(6);
  EXPECT_THAT(std::vector(last.begin(), last.end()), ElementsAre(508, 509, 510, 510, 509, 511));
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
