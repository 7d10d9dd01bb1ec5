// Where particles are born: the generators of an EmitterConfig.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>

#include "Scene/Particle/ParticleInfo.h"
#include "Scene/Particle/ParticleLayerLinks.h"
#include "Scene/Particle/ParticleMaths.h"

namespace zadaradud {

// What a box and a sphere have in common: particles start around a control point and fly outwards.
struct EmitterPlace {
  // Where the offset is too short to have a direction, one is drawn from `directions`.
  Particle MakeParticle(const Vector3d& offset, const ParticleSpawnContext& context) const;

  std::size_t controlpoint = 0;
  Vector3d origin;
  Vector3d directions;  // how far each axis takes part
  particle_maths::Between<double> speed;
};

struct BoxEmitter {
  Particle operator()(const ParticleSpawnContext& context) const;

  EmitterPlace place;
  particle_maths::Between<Vector3d> distance;
};

struct SphereEmitter {
  Particle operator()(const ParticleSpawnContext& context) const;

  EmitterPlace place;
  particle_maths::Between<double> distance;
  double leastX = -1;                  // of a direction: -1 is the whole sphere, 0 its half towards +x
  std::array<std::int32_t, 3> sign{};  // an axis with one keeps to that side
};

// From the pixels of another layer; none while there is no such layer, or nothing to be seen of it.
struct LayerImageEmitter {
  std::optional<Particle> operator()(const ParticleSpawnContext& context) const;

  std::shared_ptr<const ParticleImageLink> link;
  bool takesColour = true;
  std::optional<particle_maths::Between<double>> layerSpeed;  // the share of the layer's own motion
  std::optional<particle_maths::Between<Vector3d>> offset;
};

}  // namespace zadaradud
