// Operators that keep particles out of shapes. Each is a ParticleOperatorOp.
#pragma once

#include <memory>
#include <optional>

#include "Scene/Particle/ParticleInfo.h"
#include "Scene/Particle/ParticleLayerLinks.h"

namespace zadaradud::particle_op {

// What a contact does, whichever way the particle was going.
struct CollisionResponse {
  enum class Behavior { Bounce, Slide, Stop, Delete };

  // Puts the particle back by `depth` along the normal first.
  void operator()(Particle& particle, const Vector3d& normal, double depth) const;

  Behavior behavior;
  double bounceFactor;
  bool stopsSpin;
  std::optional<std::size_t> controlpoint;  // that the shape lies at, instead of its own place
};

struct CollisionPlane {
  void operator()(const ParticleInfo& info) const;

  CollisionResponse response;
  Vector3d normal;
  double distance;
};

struct CollisionSphere {
  void operator()(const ParticleInfo& info) const;

  CollisionResponse response;
  Vector3d origin;
  double radius;
};

// The four edges of the scene, one in a step.
struct CollisionBounds {
  void operator()(const ParticleInfo& info) const;

  CollisionResponse response;
};

// Stops only what comes from its front.
struct CollisionQuad {
  void operator()(const ParticleInfo& info) const;

  CollisionResponse response;
  Vector3d origin, normal, forward;
  Vector2d size;
};

// The capsules of another layer. Of more than 10,000 particles only a part is tested in each step.
struct CollisionModel {
  void operator()(const ParticleInfo& info) const;

  CollisionResponse response;
  std::shared_ptr<ParticleCollisionModelSource> source;
};

}  // namespace zadaradud::particle_op
