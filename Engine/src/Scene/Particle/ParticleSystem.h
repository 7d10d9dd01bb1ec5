#pragma once

namespace zadaradud {

class Scene;

// The particles of one scene. Empty: no particle object is built yet, so nothing is emitted and nothing moves.
class ParticleSystem {
 public:
  explicit ParticleSystem(Scene&) {}

  void Emitt() {}
  void RebuildVisibleMeshes() {}
  bool Active() const { return false; }  // frames must go on
};

}  // namespace zadaradud
