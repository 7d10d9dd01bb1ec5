#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <random>

#include "Scene/Parse/Models/MdlMesh.h"
#include "Scene/Parse/Models/WPMdlParser.h"
#include "Scene/Parse/wpscene/WPMaterial.h"

namespace zadaradud {

static bool operator==(const SceneMesh::DrawRange& a, const SceneMesh::DrawRange& b) {
  return a.firstIndex == b.firstIndex && a.indexCount == b.indexCount;
}

namespace {

using ::testing::ElementsAre;
using ::testing::Pair;
using ::testing::UnorderedElementsAre;
using Mesh = WPMdl::Mesh;
using Range = SceneMesh::DrawRange;

// So many vertices, in parts of one triangle each.
Mesh MeshWithParts(std::uint32_t vertices, std::uint32_t parts) {
  Mesh mesh;
  mesh.vertexFormat = 0x1 | 0x20;
  mesh.streams.push_back({0x20, 4, {}});
  for (std::uint32_t i = 0; i < vertices; ++i) {
    const auto value = static_cast<float>(i);
    mesh.positions.push_back({value, -value, 1});
    mesh.streams[0].data.insert(mesh.streams[0].data.end(), {value, 2, 3, 4});
  }
  for (std::uint32_t i = 0; i < parts; ++i) {
    mesh.triangles.push_back({0, i, vertices - 1});
    mesh.parts.push_back({i, i * 3, 3});
  }
  return mesh;
}

Mesh::MaskBlock Mask(std::vector<std::uint32_t> outer, std::vector<std::uint32_t> inner) {
  Mesh::MaskBlock mask;
  mask.outerParts = std::move(outer);
  mask.innerParts = std::move(inner);
  return mask;
}

TEST(PuppetMesh, VerticesAreInterleavedAndIndicesAsNarrowAsTheyCanBe) {
  for (const std::uint32_t vertices : {1000u, 65536u, 65537u}) {
    const Mesh mesh = MeshWithParts(vertices, 3);
    SceneMesh::Submesh submesh;
    WPMdlParser::GenMeshFromMdl(submesh, mesh);
    const SceneVertexArray& array = submesh.vertexArrays.at(0);
    ASSERT_EQ(array.VertexCount(), vertices);
    for (std::uint32_t i = 0; i < vertices; ++i) {
      const auto value = static_cast<float>(i);
      ASSERT_THAT(array.Data().subspan(i * 8, 8), ElementsAre(value, -value, 1, 0, value, 2, 3, 4));
    }
    const auto offsets = array.GetAttrOffsetMap();
    EXPECT_EQ(offsets.at("a_TexCoord").offset, 16u);
    EXPECT_EQ(offsets.at("a_TexCoordVec3").offset, 16u);

    const SceneIndexArray& indices = submesh.indexArrays.at(0);
    EXPECT_EQ(indices.DrawIndexCount(), 9u);
    const bool wide = vertices > 65536;
    EXPECT_EQ(indices.Width(), wide ? SceneIndexWidth::Bits32 : SceneIndexWidth::Bits16);
    const std::uint32_t last = vertices - 1;
    if (wide) {
      EXPECT_THAT(indices.Data(), ElementsAre(0, 0, last, 0, 1, last, 0, 2, last));
    } else {
      EXPECT_THAT(indices.Data().first(5), ElementsAre(0, last, 1 | last << 16, 2 << 16, last));
    }
  }
}

TEST(PuppetMesh, MissingAttributesGetWhatShadersExpect) {
  Mesh mesh;
  mesh.vertexFormat = 0x10000 | 0x800000;
  mesh.positions = {{1, 2, 3}};
  mesh.streams = {{0x10000, 4, {1, 2, 3, 4}}};
  mesh.blendIndices = {{{5, 0, 0, 0}}};
  SceneMesh::Submesh submesh;
  WPMdlParser::GenMeshFromMdl(submesh, mesh);
  const auto offsets = submesh.vertexArrays.at(0).GetAttrOffsetMap();
  EXPECT_EQ(offsets.at("a_Position").offset, offsets.at("a_PositionVec4").offset);
  EXPECT_THAT(submesh.vertexArrays[0].Data().subspan(4, 4), ElementsAre(1, 0, 0, 0));
  EXPECT_EQ(submesh.indexArrays.at(0).DrawIndexCount(), 1u);
}

TEST(PuppetMesh, MasksArePaintedBeforeWhatTheyCover) {
  WPMdl model;
  model.meshes = {MeshWithParts(6, 5), Mesh(), MeshWithParts(6, 2)};
  model.meshes[0].masks = {Mask({1, 2, 99}, {0}), Mask({3}, {2, 1})};
  model.meshes[0].parts[4].indexCount = 4;  // past the end
  LinkNestedMasks(model.meshes[0].masks);
  SceneMesh mesh(MeshUpdate::Static);
  WPMdlParser::GenPuppetMesh(mesh, model, false);
  EXPECT_EQ(mesh.submeshes->size(), 2u);

  WPMdlParser::GenPuppetMesh(mesh, model, true);
  const std::string mask = "_rt_puppet_mask", next = "_rt_puppet_mask_intermediate";
  struct Pass {
    std::string target;
    bool maskPass;
    std::vector<Range> ranges;
  };
  const std::vector<Pass> expected{{"", false, {{0, 3}}},          {mask, true, {{0, 3}}},
                                   {"", false, {{3, 3}, {6, 3}}},  {mask, true, {{0, 3}}},
                                   {next, true, {{3, 3}, {6, 3}}}, {mask, false, {}},
                                   {"", false, {{9, 3}}},          {"", false, {{0, 3}, {3, 3}}}};
  ASSERT_EQ(mesh.submeshes->size(), expected.size());
  for (std::size_t i = 0; i < expected.size(); ++i) {
    const SceneMesh::Submesh& submesh = (*mesh.submeshes)[i];
    EXPECT_EQ(submesh.materialIndex, static_cast<int>(i));
    EXPECT_EQ(submesh.target, expected[i].target) << i;
    EXPECT_EQ(submesh.maskPass, expected[i].maskPass) << i;
    EXPECT_EQ(submesh.drawRanges, expected[i].ranges) << i;
  }
  EXPECT_EQ((*mesh.submeshes)[6].vertexArrays[0].Data().data(), (*mesh.submeshes)[0].vertexArrays[0].Data().data());
}

TEST(PuppetMesh, EachMaskFindsTheFirstAroundIt) {
  std::mt19937 random(1);
  const auto parts = [&](int most) {
    std::vector<std::uint32_t> list(random() % (most + 1));
    for (std::uint32_t& part : list) part = random() % 12 * 1000000007u;
    return list;
  };
  for (int round = 0; round < 50; ++round) {
    std::vector<Mesh::MaskBlock> masks;
    for (int i = 0; i < 150; ++i) masks.push_back(Mask(parts(8), parts(3)));
    LinkNestedMasks(masks);

    std::vector<std::int32_t> expected(masks.size(), -1);
    for (std::size_t i = 0; i < masks.size(); ++i) {
      const auto holdsAll = [&](const Mesh::MaskBlock& mask) {
        return &mask != &masks[i] && std::ranges::all_of(masks[i].innerParts, [&](std::uint32_t part) {
          return std::ranges::count(mask.outerParts, part) != 0;
        });
      };
      const auto around = std::ranges::find_if(masks, holdsAll);
      if (masks[i].innerParts.empty() || around == masks.end()) continue;
      expected[i] = static_cast<std::int32_t>(around - masks.begin());
      for (std::int32_t at = expected[i]; at >= 0; at = expected[at])
        if (at == static_cast<std::int32_t>(i)) {
          expected[i] = -1;
          break;
        }
    }
    for (std::size_t i = 0; i < masks.size(); ++i) ASSERT_EQ(masks[i].parent, expected[i]) << round << " " << i;
  }
}

TEST(PuppetMesh, ManyLongMasksDoNotStall) {
  std::vector<std::uint32_t> parts(2048);
  for (std::uint32_t i = 0; i < parts.size(); ++i) parts[i] = i;
  std::vector<Mesh::MaskBlock> masks(2048, Mask(parts, parts));
  for (std::uint32_t i = 0; i < masks.size(); ++i) masks[i].outerParts.back() = 5000 + i;  // so none is around another
  LinkNestedMasks(masks);
  EXPECT_TRUE(std::ranges::all_of(masks, [](const auto& mask) { return mask.parent == -1; }));
}

TEST(PuppetMesh, MasksInsideOfLongOnesDoNotFillTheMemory) {
  constexpr std::uint32_t parts = 100000;
  WPMdl model;
  model.meshes = {MeshWithParts(3, 0)};
  Mesh& mesh = model.meshes[0];
  mesh.triangles.assign(parts, {0, 1, 2});
  for (std::uint32_t i = 0; i < parts; ++i) mesh.parts.push_back({i, i * 3, 3});
  std::vector<std::uint32_t> all(parts);
  std::iota(all.begin(), all.end(), 0);
  mesh.masks = {Mask({0}, all)};
  mesh.masks.resize(2000, Mask({1}, {0}));
  LinkNestedMasks(mesh.masks);
  ASSERT_EQ(mesh.masks.back().parent, 0);

  SceneMesh scene(MeshUpdate::Static);
  WPMdlParser::GenPuppetMesh(scene, model, true);
  std::size_t ranges = 0;
  for (const SceneMesh::Submesh& submesh : *scene.submeshes) ranges += submesh.drawRanges.size();
  EXPECT_LT(ranges, 3 * parts);
}

TEST(PuppetMesh, TexturesArePaintedWhereTheVerticesAreInThePicture) {
  Mesh mesh = MeshWithParts(1, 0);
  mesh.positions = {{25, 75, 9}};
  mesh.streams = {{0x8, 2, {0.125f, 0.5f}}};
  SceneMesh::Submesh submesh;
  WPMdlParser::GenTextureChannelMesh(submesh, mesh, {0, 100}, {8, 8});
  EXPECT_TRUE(submesh.vertexArrays.empty());
  WPMdlParser::GenTextureChannelMesh(submesh, mesh, {100, 100}, {8, 16});
  EXPECT_THAT(submesh.vertexArrays.at(0).Data(), ElementsAre(-2, 4, 0, 0, 0.125f, 0.5f, 0.25f, 0.25f, 0, 0, 0, 0));
}

TEST(PuppetMesh, MaterialsLearnOfBonesAndMorphs) {
  WPMdl model;
  model.meshes.resize(2);
  model.meshes[1].flags = Mesh::kMorphModifiers | Mesh::kMorphNormals;
  wpscene::WPMaterial material;
  WPMdlParser::AddPuppetMatInfo(material, model, 0);
  EXPECT_TRUE(material.combos.empty());

  model.puppet = std::make_shared<WPPuppet>();
  model.puppet->bones.resize(3);
  model.morphImageNames = {"", "morphs"};
  WPMdlParser::AddPuppetMatInfo(material, model, 0);
  EXPECT_THAT(material.combos, UnorderedElementsAre(Pair("SKINNING", 1), Pair("BONECOUNT", 3)));
  EXPECT_TRUE(material.skinning && material.textures.empty());
  WPMdlParser::AddPuppetMatInfo(material, model, 1);
  EXPECT_THAT(material.combos, UnorderedElementsAre(Pair("SKINNING", 1), Pair("BONECOUNT", 3), Pair("MORPHING", 1),
                                                    Pair("MORPHING_MODIFIERS", 1)));
  EXPECT_THAT(material.textures, ElementsAre("", "", "", "", "", "morphs"));
}

}  // namespace
}  // namespace zadaradud
