#include "Scene/MetalRender/Draws/GeometryUpload.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cstring>

#include "Scene/SceneNode.h"

namespace zadaradud::metal {
namespace {

using Attributes = std::vector<SceneVertexArray::SceneVertexAttribute>;
const Attributes kPoint{{"a_Position", VertexType::Float2}};

// A mesh of quads that changes in every frame, as particles do.
class GeometryUploadTest : public ::testing::Test {
 protected:
  void make(MeshUpdate update, std::size_t quads, const Attributes& attributes = kPoint) {
    node.mesh = std::make_shared<SceneMesh>(update);
    auto& submesh = node.mesh->submeshes->emplace_back();
    submesh.AddVertexArray(SceneVertexArray(attributes, 4 * quads));
    submesh.AddIndexArray(SceneIndexArray(quads));
    description.node = &node;
  }

  // Lives on with more room.
  void enlarge(std::size_t quads) {
    submesh().vertexArrays[0] = SceneVertexArray(kPoint, 4 * quads);
    submesh().indexArrays[0] = SceneIndexArray(quads);
  }

  void show(std::size_t quads, bool changed = false) {
    auto& vertices = submesh().vertexArrays[0];
    std::ranges::fill(vertices.Storage(), 2.f);
    vertices.SetUsed(4 * quads * vertices.Stride());
    std::ranges::fill(submesh().indexArrays[0].Storage(), 0x00020002);
    submesh().indexArrays[0].SetUsed(6 * quads, changed);
    node.mesh->MarkChanged();
  }

  void prepare() {
    pass.geometry = MakeDrawGeometry(*device, *node.mesh, submesh(), error);
    ASSERT_TRUE(pass.geometry) << error;
  }

  struct Copied {
    std::size_t vertexBytes = 0, indexBytes = 0;
    bool operator==(const Copied&) const = default;
  };
  // How many bytes one frame writes.
  Copied upload(std::size_t slot) {
    const auto blank = [&](const gpu::Ref<gpu::Buffer>& buffer) {
      std::memset(buffer->contents(), 0xee, buffer->length());
    };
    const auto written = [](const gpu::Ref<gpu::Buffer>& buffer) {
      const auto* bytes = buffer->contents();
      return buffer->length() - std::size_t(std::count(bytes, bytes + buffer->length(), std::byte{0xee}));
    };
    blank(pass.geometry->vertices[0][slot]);
    blank(pass.geometry->indices[slot]);
    error.clear();
    if (!UploadDynamicMesh(*device, description, pass, slot, error)) return {};
    return {written(pass.geometry->vertices[0][slot]), written(pass.geometry->indices[slot])};
  }

  SceneMesh::Submesh& submesh() { return node.mesh->submeshes->front(); }

  gpu::Ref<gpu::Device> device = gpu::systemDevice();
  SceneNode node;
  ScenePassDescription description;
  PreparedPass pass;
  std::string error;
};

TEST_F(GeometryUploadTest, CopiesWhatChangedIntoEachSlotOnce) {
  make(MeshUpdate::Growing, 10);
  prepare();
  show(5);
  EXPECT_EQ(upload(0), (Copied{5 * 4 * 8, 5 * 12}));
  EXPECT_EQ(pass.indexCount, 30u);
  EXPECT_EQ(upload(1), (Copied{5 * 4 * 8, 5 * 12}));
  EXPECT_EQ(upload(0), Copied{}) << "the mesh did not change";

  show(7);
  EXPECT_EQ(upload(0), (Copied{7 * 4 * 8, 2 * 12})) << "only the new indices";
  show(3);
  EXPECT_EQ(upload(0), (Copied{3 * 4 * 8, 0}));
  EXPECT_EQ(pass.indexCount, 18u);
  show(4, true);
  EXPECT_EQ(upload(0), (Copied{4 * 4 * 8, 4 * 12})) << "indices in use have new values";
}

TEST_F(GeometryUploadTest, GrowsWithTheMeshWhereThatIsAllowed) {
  for (const MeshUpdate update : {MeshUpdate::Growing, MeshUpdate::Dynamic}) {
    make(update, 2);
    prepare();
    show(2);
    upload(0);
    enlarge(9);
    show(9);
    const bool uploaded = UploadDynamicMesh(*device, description, pass, 0, error);
    EXPECT_EQ(uploaded, update == MeshUpdate::Growing);
    if (!uploaded) continue;
    EXPECT_EQ(upload(1), (Copied{9 * 4 * 8, 9 * 12})) << "the other slot has its own new buffer";
  }
  EXPECT_EQ(error, "a dynamic mesh outgrew the storage prepared for it");
}

TEST_F(GeometryUploadTest, KeepsItsBuffersWhenMemoryIsShort) {
  make(MeshUpdate::Growing, 2);
  prepare();
  show(2);
  upload(0);
  enlarge(9);
  show(9);
  for (const unsigned after : {0, 1}) {
    gpu::failNext(gpu::Fail::Buffer, after);
    EXPECT_FALSE(UploadDynamicMesh(*device, description, pass, 0, error));
    EXPECT_EQ(error, "a vertex buffer could not be allocated");
  }
  enlarge(2);
  show(2);
  EXPECT_EQ(upload(0), (Copied{2 * 4 * 8, 2 * 12})) << "smaller again";
  enlarge(9);
  show(9);
  EXPECT_TRUE(UploadDynamicMesh(*device, description, pass, 0, error)) << "there is memory again";
}

TEST_F(GeometryUploadTest, RefusesAMeshOfAnotherShape) {
  make(MeshUpdate::Growing, 2, {{"a_Position", VertexType::Float2}, {"a_Size", VertexType::Float1}});
  prepare();
  submesh().vertexArrays[0] = SceneVertexArray({{"a_Position", VertexType::Float2}, {"a_Age", VertexType::Float1}}, 8);
  show(1);
  upload(0);
  EXPECT_EQ(error, "a dynamic mesh changed its vertex layout after preparation");
  submesh().indexArrays.clear();
  upload(0);
  EXPECT_EQ(error, "a dynamic mesh changed its binding shape after preparation");
}

// A shader may read four numbers where the last vertex has one.
TEST_F(GeometryUploadTest, ZerosFollowTheLastVertex) {
  SceneMesh mesh(MeshUpdate::Static);
  SceneVertexArray vertices({{"a_Size", VertexType::Float1}}, 1);
  const float size = 3;
  vertices.AddVertex(&size);
  mesh.submeshes->emplace_back().AddVertexArray(std::move(vertices));
  const auto geometry = MakeDrawGeometry(*device, mesh, mesh.submeshes->front(), error);
  ASSERT_TRUE(geometry) << error;
  const gpu::Ref<gpu::Buffer>& buffer = geometry->vertices[0][0];
  ASSERT_GE(buffer->length(), 16u);
  float read[4];
  std::memcpy(read, buffer->contents(), sizeof read);
  EXPECT_THAT(read, ::testing::ElementsAre(3, 0, 0, 0));
}

}  // namespace
}  // namespace zadaradud::metal
