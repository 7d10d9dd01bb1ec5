#include "Scene/Particle/ParticleInstance.h"

#include <algorithm>

namespace zadaradud {

void ParticleInstance::Refresh() {
  ++serial;
  particles.clear();
  trails.Clear();
  emitters.clear();
  initializers.clear();
  followers.clear();
  deathCount = 0;
  sinceFirstBirth = sinceEmission = 0;
  death = noLiveParticle = bound = emitting = controlpointsSeeded = false;
  boundParent = nullptr;
  boundParticle = -1;
  origin = {};
}

const Particle* ParticleInstance::BoundParticle() const {
  const bool exists = boundParent && boundParticle >= 0 && std::size_t(boundParticle) < boundParent->particles.size();
  return exists ? &boundParent->particles[boundParticle] : nullptr;
}

void OrderSlots(ParticleInstance& instance) {
  std::erase_if(instance.followers, [](const ParticleInstance::Follower& follower) {
    return follower.instance->serial != follower.serial || follower.instance->death;
  });
  std::vector<Particle>& particles = instance.particles;
  const auto rank = [](const Particle& p) { return !p.Alive() ? 2 : p.justSpawned ? 1 : 0; };
  if (std::ranges::is_sorted(particles, {}, rank)) return;

  static thread_local std::vector<Particle> before;
  static thread_local std::vector<std::uint32_t> order, newSlots;
  before = particles;
  order.clear();
  newSlots.resize(particles.size());
  for (int wanted = 0; wanted < 3; ++wanted)
    for (std::uint32_t slot = 0; slot < before.size(); ++slot) {
      if (rank(before[slot]) != wanted) continue;
      particles[order.size()] = before[slot];
      newSlots[slot] = static_cast<std::uint32_t>(order.size());
      order.push_back(slot);
    }
  instance.trails.Reorder(order);
  for (const auto [follower, serial] : instance.followers)
    if (follower->BoundParticle()) follower->boundParticle = newSlots[follower->boundParticle];
}

}  // namespace zadaradud
