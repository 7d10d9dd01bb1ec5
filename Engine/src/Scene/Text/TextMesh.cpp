#include "Scene/Text/TextMesh.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <initializer_list>
#include <span>

#include "Scene/SceneMesh.h"

namespace zadaradud {
namespace {

constexpr std::size_t kFewestQuads = 64, kFloatsPerQuad = 4 * kFloatsPerTextVertex;
constexpr std::array<std::uint16_t, 6> kTriangles{0, 1, 2, 2, 1, 3};

struct GlyphBatch {
  std::span<const TextGlyphQuad> quads;
  GlyphPart part;
};

SceneMesh::Submesh MakeSubmesh(std::size_t quads, std::size_t slot, SceneIndexArray indices) {
  SceneMesh::Submesh submesh;
  submesh.materialIndex = static_cast<std::int32_t>(slot);
  submesh.AddVertexArray(SceneVertexArray({{"a_Position", VertexType::Float3},
                                           {"a_GlyphScale", VertexType::Float1},
                                           {"a_TexCoord", VertexType::Float2},
                                           {"a_FromMiddle", VertexType::Float2}},
                                          4 * quads));
  submesh.AddIndexArray(std::move(indices));
  return submesh;
}

SceneMesh::Submesh MakeGlyphSubmesh(std::size_t quads, std::size_t slot) {
  const std::size_t capacity = std::bit_ceil(std::max(quads, kFewestQuads));
  return MakeSubmesh(capacity, slot, SceneIndexArray(capacity, SceneIndexWidth::Bits32));
}

void WriteQuads(const GlyphBatch& batch, float atlasWidth, float*& corner) {
  for (const TextGlyphQuad& q : batch.quads) {
    const float right = (q.s1 - q.s0) / 2, down = (q.t1 - q.t0) / 2;
    const float scale = right > 0 ? (q.x1 - q.x0) / (2 * right * atlasWidth) : 0;
    const auto write = [&](float x, float y, float s, float t, float fromMiddleS, float fromMiddleT) {
      const float vertex[] = {x, y, static_cast<float>(batch.part), scale, s, t, fromMiddleS, fromMiddleT};
      corner = std::ranges::copy(vertex, corner).out;
    };
    write(q.x0, q.y0, q.s0, q.t1, -right, down);
    write(q.x0, q.y1, q.s0, q.t0, -right, -down);
    write(q.x1, q.y0, q.s1, q.t1, right, down);
    write(q.x1, q.y1, q.s1, q.t0, right, -down);
  }
}

void WriteTextGlyphSubmesh(SceneMesh& mesh, std::size_t slot, float atlasWidth,
                           std::initializer_list<GlyphBatch> batches) {
  if (slot >= mesh.submeshes->size()) return;
  std::size_t quads = 0;
  for (const GlyphBatch& batch : batches) quads += batch.quads.size();
  SceneMesh::Submesh& submesh = (*mesh.submeshes)[slot];
  if (submesh.vertexArrays.front().Capacity() < quads * kFloatsPerQuad) submesh = MakeGlyphSubmesh(quads, slot);

  SceneVertexArray& vertices = submesh.vertexArrays.front();
  float* corner = vertices.Storage().data();
  for (const GlyphBatch& batch : batches) WriteQuads(batch, atlasWidth, corner);
  vertices.SetUsed(quads * kFloatsPerQuad);

  // A quad's indices depend on nothing but its number, so those that were written once stay.
  SceneIndexArray& indices = submesh.indexArrays.front();
  const std::size_t known = indices.Size(), needed = quads * kTriangles.size();
  std::uint32_t* const words = indices.Storage().data();
  for (std::size_t i = known; i < needed; ++i) words[i] = static_cast<std::uint32_t>(i / 6 * 4 + kTriangles[i % 6]);
  indices.SetUsed(needed, needed > known);
}

bool DrawsParts(const SceneMaterial* material) {
  return material && std::ranges::binary_search(material->defines, "GLYPHPARTS");
}

}  // namespace

std::shared_ptr<SceneMesh> MakeTextLayerMesh(const TextLayerRenderBounds& card) {
  auto mesh = std::make_shared<SceneMesh>(MeshUpdate::Growing);
  mesh->submeshes->push_back(MakeSubmesh(1, kTextCardSlot, SceneIndexArray(kTriangles)));
  for (const std::size_t slot : {kGlyphSlot, kColorGlyphSlot}) mesh->submeshes->push_back(MakeGlyphSubmesh(0, slot));
  RewriteCardQuad(*mesh, card);
  return mesh;
}

void WriteTextGlyphs(SceneMesh& mesh, const TextGlyphBuild& build) {
  using enum GlyphPart;
  const std::span<const TextGlyphQuad> plain = build.glyphs, coloured = build.colorGlyphs;
  const auto width = static_cast<float>(std::max(build.atlas.width, 1u));
  if (build.distanceField && DrawsParts(TextMaterialAt(mesh, kGlyphSlot)))
    WriteTextGlyphSubmesh(mesh, kGlyphSlot, width, {{build.rims, Shadow}, {build.rims, Outline}, {plain, Letter}});
  else
    WriteTextGlyphSubmesh(mesh, kGlyphSlot, width, {{plain, Letter}});
  WriteTextGlyphSubmesh(mesh, kColorGlyphSlot, width, {{coloured, Letter}});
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
