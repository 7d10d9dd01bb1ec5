#include "Scene/Particle/Operators/ForceFields.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "Scene/Particle/ParticleNoise.h"

namespace zadaradud::particle_op {
namespace {

using namespace particle_maths;
using linalg::Cross;
using linalg::Dot;
using linalg::Norm;
using linalg::SquaredNorm;

// Noise is several times as fast over lists; these are short enough to stay in the processor's nearest cache.
constexpr std::size_t kBatch = 128;

double ForceStep(const Swirl& swirl, const ParticleInfo& info) {
  return info.forceTimePass * swirl.gate.Level() * swirl.speed();
}

Vector3d FromCentre(const Swirl& swirl, const Vector3d& axis, const Vector3d& offset) {
  return swirl.fromAxis ? offset - axis * Dot(axis, offset) : offset;
}

double InverseOrOne(double x) { return x == 0 ? 1 : 1 / x; }

// The living among every `slices`-th block of four, from block `first` on.
template <class Work>
void ForEachInSlice(std::span<Particle> particles, std::size_t first, std::size_t slices, Work work) {
  for (std::size_t block = first; block * 4 < particles.size(); block += slices)
    for (std::size_t i = block * 4; i < std::min(block * 4 + 4, particles.size()); ++i)
      if (particles[i].Alive()) work(particles[i], block);
}

}  // namespace

void Turbulence::operator()(const ParticleInfo& info) const {
  const double strength = info.forceTimePass * gate.Level() * speed(), drift = rate.AsRate() * info.time * timeScale;
  if (strength == 0) return;
  std::array<std::array<float, kBatch>, 3> at, noise{};
  for (std::size_t first = 0; first < info.particles.size(); first += kBatch) {
    std::array<Particle*, kBatch> batch;
    std::size_t count = 0;
    for (Particle& p : info.particles.subspan(first, std::min(kBatch, info.particles.size() - first))) {
      if (!p.Alive()) continue;
      const double phase = p.random * phaseSpread + drift;
      for (int axis = 0; axis < 3; ++axis) at[axis][count] = static_cast<float>(scale * (p.position[axis] + phase));
      batch[count++] = &p;
    }
    for (int axis = 0; axis < 3; ++axis)
      if (mask[axis] != 0)
        ParticleNoise::Simplex3(at[(3 - axis) % 3], at[(4 - axis) % 3], at[(5 - axis) % 3],
                                {noise[axis].data(), count});
    for (std::size_t i = 0; i < count; ++i) {
      Particle& p = *batch[i];
      Add(p.velocity,
          Times(mask, {noise[0][i], noise[1][i], noise[2][i]}) * (strength * force.At(p.random) * envelope(p)));
    }
  }
}

void Vortex::operator()(const ParticleInfo& info) const {
  const Vector3d centre = info.controlpoints[swirl.controlpoint].position + offset;
  const double step = ForceStep(swirl, info);
  const auto [inner, outer] = swirl.distance;
  ForEachAlive(info, [&, inner = inner, outer = outer](Particle& p) {
    const Vector3d away = FromCentre(swirl, swirl.axis, Wide(p.position) - centre);
    const double distance = Norm(away);
    if (distance <= 1e-9) return;
    const double share = outer > inner ? Clamp01((distance - inner) / (outer - inner)) : distance >= outer;
    Add(p.velocity, Cross(away, swirl.axis) * (step * swirl.force.At(share) / distance));
  });
}

void VortexV2::operator()(const ParticleInfo& info) const {
  const ParticleControlpoint& point = info.controlpoints[swirl.controlpoint];
  const Vector3d axis = linalg::Normalized(point.Turned(swirl.axis));
  const double dt = info.timePass, step = ForceStep(swirl, info);
  const double perDistance = InverseOrOne(ring ? ring->pullDistance : swirl.distance.max - swirl.distance.min);
  ForEachAlive(info, [&](Particle& p) {
    const Vector3d away = FromCentre(swirl, axis, Wide(p.position) - point.position);
    const double distance = Norm(away);
    if (distance == 0) return;
    // Steers back to the circle that the next step would leave.
    const Vector3d next = away + Wide(p.velocity) * dt;
    double outwards = Norm(next) > 0 && dt > 0 ? centreForce * (distance / Norm(next) - 1) / dt : 0;

    const double share =
        Clamp01(perDistance * (ring ? std::abs(ring->radius - distance) - ring->width : distance - swirl.distance.min));
    if (ring && 1 - share != 1) outwards += dt * std::copysign(1 - share, ring->radius - distance) * ring->pullForce;
    Add(p.velocity, (next * outwards + Cross(away, axis) * (step * swirl.force.At(share) / distance)) * envelope(p));
  });
}

void Boids::operator()(const ParticleInfo& info) const {
  const std::size_t slices = info.particles.size() / 200 + 1;
  const double step = info.forceTimePass * static_cast<double>(slices);
  ForEachInSlice(info.particles, info.step % slices, slices, [&](Particle& p, std::size_t block) {
    const Vector3d position = Wide(p.position), before = Wide(p.velocity);
    Vector3d positions, velocities, separation;
    int neighbours = 0, crowding = 0;
    ForEachInSlice(info.particles, (4 * block + info.step) % slices, slices, [&](const Particle& other, std::size_t) {
      const Vector3d away = position - Wide(other.position);
      const double distance = Norm(away);
      if (distance < neighborThreshold) {
        ++neighbours;
        positions += Wide(other.position);
        velocities += Wide(other.velocity);
      }
      if (distance > 0 && distance < separationThreshold) {
        ++crowding;
        separation += away * (separationThreshold / distance - 1);
      }
    });

    Vector3d velocity = before;
    if (crowding > 0) velocity += separation * (step * separationFactor / crowding);
    if (neighbours > 0)
      velocity += (velocities * (1.0 / neighbours) - before) * (step * alignmentFactor) +
                  (positions * (1.0 / neighbours) - position) * (step * cohesionFactor);
    if (maxSpeed && SquaredNorm(velocity) > std::max(SquaredNorm(before), *maxSpeed * *maxSpeed))
      velocity *= *maxSpeed / Norm(velocity);
    p.velocity = Narrow(velocity);
  });
}

}  // namespace zadaradud::particle_op
