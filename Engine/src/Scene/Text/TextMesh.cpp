#include "Scene/Text/TextMesh.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>

#include "Scene/SceneMesh.h"

namespace zadaradud {
namespace {

constexpr std::size_t kFewestQuads = 64, kFloatsPerQuad = 4 * kFloatsPerTextVertex;
constexpr std::array<std::uint16_t, 6> kTriangles{0, 1, 2, 2, 1, 3};

SceneMesh::Submesh MakeSubmesh(std::size_t quads, std::size_t slot, SceneIndexArray indices) {
  SceneMesh::Submesh submesh;
  submesh.materialIndex = static_cast<std::int32_t>(slot);
  submesh.AddVertexArray(SceneVertexArray(
      {{"a_Position", VertexType::Float3, true}, {"a_TexCoord", VertexType::Float2, true}}, 4 * quads));
  submesh.AddIndexArray(std::move(indices));
  return submesh;
}

SceneMesh::Submesh MakeGlyphSubmesh(std::size_t quads, std::size_t slot) {
  const std::size_t capacity = std::bit_ceil(std::max(quads, kFewestQuads));
  return MakeSubmesh(capacity, slot, SceneIndexArray(capacity, SceneIndexWidth::Bits32));
}

void WriteCorner(float* vertex, float x, float y, float s, float t) {
  vertex[0] = x;
  vertex[1] = y;
  vertex[4] = s;
  vertex[5] = t;
}

void FillGlyphs(SceneMesh::Submesh& submesh, std::span<const TextGlyphQuad> quads) {
  SceneVertexArray& vertices = submesh.vertexArrays.front();
  float* corners = vertices.Storage().data();
  for (const TextGlyphQuad& q : quads) {
    WriteCorner(corners, q.x0, q.y0, q.s0, q.t1);
    WriteCorner(corners + kFloatsPerTextVertex, q.x0, q.y1, q.s0, q.t0);
    WriteCorner(corners + 2 * kFloatsPerTextVertex, q.x1, q.y0, q.s1, q.t1);
    WriteCorner(corners + 3 * kFloatsPerTextVertex, q.x1, q.y1, q.s1, q.t0);
    corners += kFloatsPerQuad;
  }
  vertices.SetUsed(quads.size() * kFloatsPerQuad);

  // A quad's indices depend on nothing but its number, so those that were written once stay.
  SceneIndexArray& indices = submesh.indexArrays.front();
  const std::size_t known = indices.Size(), needed = quads.size() * kTriangles.size();
  std::uint32_t* const words = indices.Storage().data();
  for (std::size_t i = known; i < needed; ++i) words[i] = static_cast<std::uint32_t>(i / 6 * 4 + kTriangles[i % 6]);
  indices.SetUsed(needed, needed > known);
}

}  // namespace

std::shared_ptr<SceneMesh> MakeTextLayerMesh(const TextLayerRenderBounds& card, const TextGlyphBuild& build) {
  auto mesh = std::make_shared<SceneMesh>(MeshUpdate::Growing);
  mesh->submeshes->push_back(MakeSubmesh(1, kTextCardSlot, SceneIndexArray(kTriangles)));
  mesh->submeshes->resize(kColorGlyphSlot + 1);
  RewriteCardQuad(*mesh, card);
  WriteTextGlyphSubmesh(*mesh, kGlyphSlot, build.glyphs);
  WriteTextGlyphSubmesh(*mesh, kColorGlyphSlot, build.colorGlyphs);
  return mesh;
}

void WriteTextGlyphSubmesh(SceneMesh& mesh, std::size_t index, std::span<const TextGlyphQuad> quads) {
  if (index >= mesh.submeshes->size()) return;
  SceneMesh::Submesh& submesh = (*mesh.submeshes)[index];
  if (submesh.vertexArrays.empty() || submesh.vertexArrays.front().Capacity() < quads.size() * kFloatsPerQuad)
    submesh = MakeGlyphSubmesh(quads.size(), index);
  FillGlyphs(submesh, quads);
  mesh.MarkChanged();
}

bool RewriteCardQuad(SceneMesh& mesh, const TextLayerRenderBounds& b) {
  if (mesh.submeshes->empty() || mesh.submeshes->front().vertexArrays.empty()) return false;
  SceneVertexArray& vertices = mesh.submeshes->front().vertexArrays.front();
  const float positions[] = {b.left, b.bottom, 0, b.left, b.top, 0, b.right, b.bottom, 0, b.right, b.top, 0};
  const float coordinates[] = {0, 1, 0, 0, 1, 1, 1, 0};
  if (!vertices.SetVertex("a_Position", positions) || !vertices.SetVertex("a_TexCoord", coordinates)) return false;
  mesh.MarkChanged();
  return true;
}

SceneMaterial* TextMaterialAt(const SceneMesh& mesh, std::size_t slot) {
  return slot < mesh.materials.size() ? mesh.materials[slot].get() : nullptr;
}

}  // namespace zadaradud
