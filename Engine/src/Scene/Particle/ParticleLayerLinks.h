// What particles need of other layers. Emitters and operators hold empty links, which are filled once all layers exist.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "Utils/Linalg.h"

namespace zadaradud {

class ParticleLayerImageSource;

struct ParticleImageLink {
  std::shared_ptr<ParticleLayerImageSource> source;
};

struct ParticleCapsule {
  Vector3d a, b;
  double radius = 0;
};

// Along the box's longest side, and as thick as its second.
ParticleCapsule CapsuleOfBox(const Vector3d& halfExtents, const Matrix4d& world);

struct ParticleCollisionModelSource {
  std::function<void(std::vector<ParticleCapsule>&)> provider;  // appends the layer's, where they are in the world now
  std::vector<ParticleCapsule> capsules;                        // refilled in every step
};

// Those of one sub-system, emitters first; a scene names them by their place in this list.
struct ParticleLayerLinks {
  struct Slot {
    std::shared_ptr<ParticleImageLink> image;  // one of the two
    std::shared_ptr<ParticleCollisionModelSource> capsules;
  };

  std::vector<Slot> slots;
};

}  // namespace zadaradud
