// What initializers and operators are, and what they are told.
#pragma once

#include <concepts>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <utility>

#include "Scene/Particle/Particle.h"
#include "Scene/Particle/ParticleControlpoint.h"

namespace zadaradud {

// The world around one instance during one step. Times are seconds.
struct ParticleSurroundings {
  ParticleControlpoints& controlpoints;
  double time = 0;      // the sub-system's clock
  double timePass = 0;  // the step
  double sceneTime = 0;
  double timeOfDay = 0;  // from 0 to 1; only for sub-systems that ask for it
  bool worldSpace = false;
  Vector3d ownerPosition;                          // in the world
  Vector3d drawnAside;                             // how far from where they are the particles are drawn
  Matrix4d ownerTransform = Matrix4d::Identity();  // from the world to the instance's particles
  const Particle* parentParticle = nullptr;        // whose birth or death started the instance
};

// For emitters and initializers. The parent particle may be dead.
struct ParticleSpawnContext : ParticleSurroundings {
  double frameTime = 0;  // the scene's last step
  // Of the control point that is emitted from. The rotation turns velocities; the place is 0 for particles that come
  // from a picture.
  Matrix3d emitRotation = Matrix3d::Identity();
  Vector3d emitPlace;
};

// For operators. The parent particle lives, or is null.
struct ParticleInfo : ParticleSurroundings {
  std::span<Particle> particles;
  double forceTimePass = 0;                       // the step for forces, which are gentler at low frame rates
  Matrix3d worldRotation = Matrix3d::Identity();  // the owner's, unless the particles live in the world
  bool storePrevious = false;                     // what moves a particle keeps its `previousPosition`
  std::uint32_t step = 0;                         // counts up
  Vector2d sceneSize;
};

using ParticleOperatorOp = std::function<void(const ParticleInfo&)>;

// How far an initializer has come that hands out places one after the other.
struct SequencePlace {
  double position = 0;
  bool backwards = false;
};

// Gives a new particle some of its values. Every instance has copies of its own, so each goes through its own sequence;
// copying allocates nothing.
class ParticleInitOp {
 public:
  template <std::invocable<Particle&, const ParticleSpawnContext&, SequencePlace&> Sequenced>
  ParticleInitOp(Sequenced run) : run_(std::make_shared<const Run>(std::move(run))) {}
  template <std::invocable<Particle&, const ParticleSpawnContext&> Plain>
  ParticleInitOp(Plain run)
      : ParticleInitOp([run = std::move(run)](Particle& particle, const ParticleSpawnContext& context, SequencePlace&) {
          run(particle, context);
        }) {}

  void operator()(Particle& particle, const ParticleSpawnContext& context) { (*run_)(particle, context, place_); }

 private:
  using Run = std::function<void(Particle&, const ParticleSpawnContext&, SequencePlace&)>;

  std::shared_ptr<const Run> run_;
  SequencePlace place_;
};

}  // namespace zadaradud
