#pragma once

#include <memory>

#include "Scene/Particle/Vertices/WPParticleRawGener.h"

namespace zadaradud {

class SceneNode;
class ShaderValue;

// One way of drawing a sub-system's particles: a mesh on a node. The first is on the sub-system's own node; each
// further one, a mirror, has a node of its own below that.
class ParticleRenderer {
 public:
  // The mesh has its material already.
  ParticleRenderer(ParticleMesh mesh, std::weak_ptr<SceneNode> node, const ParticleRenderScale& scale);

  // For a rope trail the material is told too. `trailSamples` is the sub-system's, whichever renderer decided on it.
  void SetRopeUv(RopeUv uv, std::uint32_t trailSamples);
  // Has it drawn with this transform instead of its node's.
  void PlaceAt(const Matrix4d& transform);

  void Invalidate() { meshCurrent_ = false; }
  // Does nothing while the mesh is current or the node is hidden. What finds no room is not drawn, and logged once.
  void Generate(ParticleInstances instances, float trailFraction);
  bool Hidden() const;

 private:
  // The shader's, of a rope; null where the material has none.
  ShaderValue* Constant(const char* name) const;
  void TellShader();
  void ReportOverflow(std::size_t needed);

  ParticleMesh mesh_;
  std::weak_ptr<SceneNode> node_;
  ParticleRenderScale scale_;
  bool meshCurrent_ = true;
  bool overflowLogged_ = false;
};

}  // namespace zadaradud
