#pragma once

#include <cstdint>
#include <vector>

#include "Scene/Particle/Emitters/ParticleEmittOp.h"
#include "Scene/Particle/ParticleInfo.h"
#include "Scene/Particle/ParticleTrails.h"

namespace zadaradud {

// One run of a sub-system: a static sub-system has one, a child that starts on events one for each event.
struct ParticleInstance {
  // Makes it as new, for another run. Its lists keep their memory.
  void Refresh();

  bool HasLiveParticles() const { return !particles.empty() && !noLiveParticle; }
  bool Emits() const { return !death && emitting; }
  bool Reusable() const { return death && noLiveParticle; }
  const Particle* BoundParticle() const;  // null for none

  std::uint32_t index = 0;   // in the sub-system's list
  std::uint32_t serial = 0;  // another for every run
  std::vector<Particle> particles;
  std::size_t slotsHeld = 0;  // the most particles that it ever had
  ParticleTrails trails;
  std::uint32_t deathCount = 0;  // of particles
  double sinceFirstBirth = 0;    // seconds, of those that live and their forerunners
  double sinceEmission = 0;      // seconds without an emitter that goes on
  bool death = false;            // it emits no more
  bool noLiveParticle = false;

  // Its own copies, for they count time and places.
  std::vector<ParticleEmittOp> emitters;
  std::vector<ParticleInitOp> initializers;
  bool bound = false;     // they have been made
  bool emitting = false;  // some emitter has not finished

  // What started it.
  const ParticleInstance* boundParent = nullptr;
  std::int64_t boundParticle = -1;  // a slot of the parent
  Vector3f origin;                  // where that particle is, or was last
  bool controlpointsSeeded = false;

  // Runs of children that follow its particles, kept only where particles change slots.
  struct Follower {
    ParticleInstance* instance;
    std::uint32_t serial;
  };
  std::vector<Follower> followers;
};

// For ropes: living particles in the order of their birth, then the dead. Trails and followers move with them.
void OrderSlots(ParticleInstance& instance);

}  // namespace zadaradud
