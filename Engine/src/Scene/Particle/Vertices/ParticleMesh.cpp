#include "Scene/Particle/Vertices/ParticleMesh.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "Scene/Particle/ParticleBudget.h"
#include "Scene/SceneMesh.h"

namespace zadaradud {
namespace {

constexpr std::uint64_t kMostNarrowQuads = 16384;  // that 16 bits can number the vertices of

std::vector<SceneVertexArray::SceneVertexAttribute> AttributesOf(const ParticleLayout& layout) {
  std::vector<SceneVertexArray::SceneVertexAttribute> attributes;
  const auto add = [&](const char* name, VertexType type = VertexType::Float4) {
    attributes.push_back({name, type, true});
  };
  if (layout.IsRope()) {
    for (const char* name : {"a_PositionVec4", "a_TexCoordVec4", "a_TexCoordVec4C1"}) add(name);
    add(layout.thick ? "a_TexCoordVec4C2" : "a_TexCoordVec3C2");
    if (layout.thick) add("a_TexCoordVec4C3");
    add(layout.geometry ? "a_GeometryVertex" : layout.thick ? "a_TexCoordC4" : "a_TexCoordC3");
    add("a_Color");
  } else {
    add("a_Position", VertexType::Float3);
    add("a_TexCoordVec4");
    add("a_Color");
    if (layout.thick) add("a_TexCoordVec4C1");
    add("a_TexCoordC2", VertexType::Float2);
  }
  return attributes;
}

void SetOptions(const ParticleLayout& layout, SceneVertexArray& vertices) {
  using enum ParticleRendererKind;
  vertices.SetOption("THICKFORMAT", layout.thick);
  vertices.SetOption("PRENDER_ROPE", layout.IsRope());
  vertices.SetOption("PRENDER_SPRITE", !layout.IsRope());
  vertices.SetOption("PRENDER_TRAIL", layout.kind == SpriteTrail || layout.kind == RopeTrail);
  vertices.SetOption("PRENDER_ROPETRAIL", layout.kind == RopeTrail);
  vertices.SetOption("PRENDER_GEOMETRY", layout.geometry);
}

// A plain quad's corners go round it; those of a geometry stage zigzag along a strip.
void WriteIndices(const ParticleLayout& layout, std::size_t from, std::size_t to, SceneIndexArray& indices) {
  constexpr std::uint32_t kRound[] = {0, 1, 3, 1, 2, 3}, kZigzag[] = {0, 1, 2, 2, 1, 3};
  const std::uint32_t* const pattern = layout.geometry ? kZigzag : kRound;
  const bool wide = indices.Width() == SceneIndexWidth::Bits32;
  std::uint32_t* out = indices.Storage().data() + from * layout.QuadsPerPiece() * (wide ? 6 : 3);
  for (std::size_t piece = from; piece < to; ++piece)
    for (std::size_t quad = 0; quad < layout.QuadsPerPiece(); ++quad) {
      const auto first = static_cast<std::uint32_t>(piece * layout.VerticesPerPiece() + 2 * quad);
      for (int i = 0; i < 6; i += wide ? 1 : 2)
        *out++ = wide ? first + pattern[i] : (first + pattern[i]) | (first + pattern[i + 1]) << 16;
    }
}

}  // namespace

ParticleMesh::ParticleMesh(const ParticleLayout& layout, std::uint64_t mostQuads,
                           std::shared_ptr<ParticleBudget> budget)
    : layout_(layout),
      mostQuads_(std::max<std::uint64_t>(mostQuads, 1)),
      budget_(std::move(budget)),
      mesh_(std::make_shared<SceneMesh>(MeshUpdate::Growing)) {
  budget_->TakeQuads(quads_, layout_.BytesPerQuad());
  mesh_->submeshes->emplace_back();
  Allocate();
}

void ParticleMesh::Allocate() {
  SceneMesh::Submesh& submesh = mesh_->submeshes->front();
  submesh.vertexArrays.clear();
  submesh.indexArrays.clear();
  SetOptions(layout_, submesh.vertexArrays.emplace_back(AttributesOf(layout_), quads_ * 4));
  submesh.indexArrays.emplace_back(quads_,
                                   mostQuads_ > kMostNarrowQuads ? SceneIndexWidth::Bits32 : SceneIndexWidth::Bits16);
  indexed_ = 0;
}

std::span<float> ParticleMesh::Storage() {
  return mesh_->submeshes->front().vertexArrays.front().Storage().first(Capacity() * layout_.VerticesPerPiece() *
                                                                        layout_.FloatsPerVertex());
}

bool ParticleMesh::Grow(std::size_t pieces) {
  const std::uint64_t wanted =
      std::min(std::max<std::uint64_t>(pieces * layout_.QuadsPerPiece(), 2 * quads_), mostQuads_);
  const std::uint64_t granted = budget_->TakeQuads(wanted - quads_, layout_.BytesPerQuad());
  if (granted == 0) return false;
  quads_ += granted;
  Allocate();
  return true;
}

void ParticleMesh::Show(std::size_t pieces) {
  // A mesh that stays empty is no news to the renderer, which may keep what it has drawn.
  if (std::exchange(shown_, pieces) == 0 && pieces == 0) return;
  SceneMesh::Submesh& submesh = mesh_->submeshes->front();
  WriteIndices(layout_, indexed_, pieces, submesh.indexArrays.front());
  indexed_ = std::max(indexed_, pieces);
  submesh.indexArrays.front().SetUsed(pieces * layout_.QuadsPerPiece() * 6, false);
  submesh.vertexArrays.front().SetUsed(pieces * layout_.VerticesPerPiece() * layout_.FloatsPerVertex());
  mesh_->MarkChanged();
}

}  // namespace zadaradud
