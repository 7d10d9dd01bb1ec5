#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

namespace zadaradud {

class ParticleBudget;
class SceneMesh;

enum class ParticleRendererKind : std::uint32_t { Sprite = 0, SpriteTrail = 1, Rope = 2, RopeTrail = 3 };

// What a renderer's vertices look like. The particle shaders read them so; Assets/README.md has the attributes.
struct ParticleLayout {
  bool IsRope() const { return kind >= ParticleRendererKind::Rope; }
  std::size_t FloatsPerVertex() const { return (IsRope() ? 24 : 16) + (thick ? 4 : 0); }
  std::size_t BytesPerQuad() const { return (4 * FloatsPerVertex() + 6) * 4; }
  // A piece is a sprite or a stretch of rope: one quad, or what a geometry stage makes of it.
  std::size_t QuadsPerPiece() const { return geometry ? ropeSubdivision : 1; }
  std::size_t VerticesPerPiece() const { return 2 * QuadsPerPiece() + 2; }
  std::uint32_t PiecesPerGap() const { return geometry ? 1 : ropeSubdivision; }

  ParticleRendererKind kind = ParticleRendererKind::Sprite;
  bool thick = false;                 // sprites have their velocity and frame too, ropes the colour at their far end
  bool geometry = false;              // the program has a geometry stage
  std::uint32_t ropeSubdivision = 1;  // quads between two particles
};

// The mesh of one renderer. It starts small and grows with the particles that live, up to its limit and to what the
// object's budget leaves.
class ParticleMesh {
 public:
  ParticleMesh(const ParticleLayout& layout, std::uint64_t mostQuads, std::shared_ptr<ParticleBudget> budget);

  const ParticleLayout& Layout() const { return layout_; }
  const std::shared_ptr<SceneMesh>& Mesh() const { return mesh_; }

  // Room for whole pieces, to be written in place.
  std::span<float> Storage();
  std::size_t Capacity() const { return quads_ / layout_.QuadsPerPiece(); }  // in pieces
  // True when there is more room than before, if not enough; what was written is gone then.
  bool Grow(std::size_t pieces);
  // Has the first pieces drawn.
  void Show(std::size_t pieces);

 private:
  void Allocate();

  ParticleLayout layout_;
  std::uint64_t mostQuads_, quads_ = 1;
  std::shared_ptr<ParticleBudget> budget_;
  std::shared_ptr<SceneMesh> mesh_;
  std::size_t indexed_ = 0, shown_ = 0;  // pieces
};

}  // namespace zadaradud
