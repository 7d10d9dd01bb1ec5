#include "Scene/Particle/Operators/OwnOperators.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <ranges>

namespace zadaradud::particle_op {
namespace {

using namespace particle_maths;

// Never all of the speed, and never more.
double Dragged(double drag, const ParticleInfo& info) { return std::min(drag * info.forceTimePass, 0.9999999); }

double Age(const Particle& particle) { return particle.initLifetime - particle.lifetime; }

// Leaves only a share of what was done to the particle since it was `saved`.
void BlendInto(Particle& particle, const Particle& saved, double share) {
  if (share >= 1) return;
  for (const auto field :
       {&Particle::position, &Particle::color, &Particle::rotation, &Particle::angularVelocity, &Particle::velocity})
    particle.*field = Narrow(Mix(Wide(saved.*field), Wide(particle.*field), share));
  for (const auto field : {&Particle::alpha, &Particle::size, &Particle::initLifetime})
    particle.*field = static_cast<float>(Mix<double>(saved.*field, particle.*field, share));
  particle.lifetime = Mix(saved.lifetime, particle.lifetime, share);
}

void RemapControlpoint(const RemapValue& remap, const ParticleInfo& info) {
  Vector3d& position = info.controlpoints[remap.config.outputControlpoint0].position;
  for (std::size_t i = 0; i < info.particles.size(); i += 4) {
    const double strength = remap.envelope(info.particles[i]);
    if (strength <= 0) continue;
    const Vector3d before = position;
    ParticleRemap::Apply(remap.config, info.particles[i], info, false);
    if (strength < 1) position = Mix(before, position, strength);
  }
}

}  // namespace

void Movement::operator()(const ParticleInfo& info) const {
  const auto dt = static_cast<float>(info.timePass), kept = static_cast<float>(1 - Dragged(drag, info));
  const Vector3d pull = gravityOfWorld ? linalg::Transposed(info.worldRotation) * gravity : gravity;
  const Vector3f gain = Narrow(pull * speed() * info.timePass);
  const bool storePrevious = info.storePrevious;
  // From the end, which ageing has just left in the cache.
  for (Particle& p : info.particles | std::views::reverse) {
    if (!p.Alive()) continue;
    if (storePrevious) p.previousPosition = p.position;
    const Vector3f velocity = p.velocity + gain;
    p.position += velocity * dt;
    p.velocity = velocity * kept;
  }
}

void AngularMovement::operator()(const ParticleInfo& info) const {
  const Vector3d gain = force * (info.timePass * speed());
  const double lost = Dragged(drag, info);
  ForEachAlive(info, [&](Particle& p) {
    const double strength = envelope(p);
    Add(p.angularVelocity, gain * strength);
    Add(p.rotation, Wide(p.angularVelocity) * (info.timePass * strength));
    if (drag != 0) Scale(p.angularVelocity, 1 - strength * lost);
  });
}

void CapVelocity::operator()(const ParticleInfo& info) const {
  ForEachAlive(info, [&](Particle& p) {
    const double speed = linalg::Norm(Wide(p.velocity));
    if (speed > maxSpeed && speed > 0) Scale(p.velocity, 1 - envelope(p) * (1 - maxSpeed / speed));
  });
}

void OscillateNumber::operator()(const ParticleInfo& info) const {
  ForEachAlive(info, [&](Particle& p) {
    const double swing = std::sin(wave.frequency.At(p.random) * (wave.phase.At(p.random) + Age(p)));
    Scale(p.*field, Mix(1.0, wave.scale.At((swing + 1) / 2 * p.random), wave.envelope(p)));
  });
}

// By the change over the last step, so that a particle stays around the path that it would have taken.
void OscillatePosition::operator()(const ParticleInfo& info) const {
  ForEachAlive(info, [&, pace = speed()](Particle& p) {
    const double frequency = pace * wave.frequency.At(p.random), reach = wave.envelope(p) * wave.scale.At(p.random);
    const auto move = [&](double at) {
      return reach * (std::sin(frequency * at) - std::sin(frequency * (at - info.timePass)));
    };
    const double at = wave.phase.At(p.random) + Age(p), dx = move(at);
    Add(p.position, Times(mask, {dx, move(at + 2 * std::numbers::pi * p.random), dx}));
  });
}

void InheritFromEvent::operator()(const ParticleInfo& info) const {
  if (!info.parentParticle) return;
  ForEachAlive(info, [&](Particle& p) {
    const Particle saved = p;
    Inherit(p, *info.parentParticle, what);
    BlendInto(p, saved, envelope(p));
  });
}

void RemapValue::operator()(const ParticleInfo& info) const {
  if (config.output == ParticleRemap::Quantity::Controlpoint) return RemapControlpoint(*this, info);
  ForEachAlive(info, [&](Particle& p) {
    const Particle saved = p;
    ParticleRemap::Apply(config, p, info, false);
    BlendInto(p, saved, envelope(saved));
  });
}

}  // namespace zadaradud::particle_op
