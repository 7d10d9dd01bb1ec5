#include "Scene/Particle/Initializers/MotionInitializers.h"

#include <cmath>
#include <numbers>
#include <utility>

#include "Scene/Particle/ParticleNoise.h"
#include "Utils/Random.h"

namespace zadaradud::particle_init {
namespace {

using namespace particle_maths;
using linalg::Cross;
using linalg::Dot;
using linalg::Norm;

// Two directions at right angles to the axis and to each other.
std::pair<Vector3d, Vector3d> PlaneAround(const Vector3d& axis) {
  const double aside = std::hypot(axis.x(), axis.y());
  const Vector3d first = aside > 0 ? Vector3d{axis.y() / aside, -axis.x() / aside, 0} : Vector3d{1, 0, 0};
  return {first, linalg::Normalized(Cross(axis, first))};
}

}  // namespace

void TurbulentVelocity::operator()(Particle& particle, const ParticleSpawnContext& context) const {
  const double at = rate.AsRate() * timeScale * (context.time + phase.At(Random::get(0, 1) * gate.Level()));
  const double angle = ParticleNoise::Simplex1(static_cast<float>(at)) * std::numbers::pi * scale + offset;
  const double cos = std::cos(angle);
  const Vector3d direction =
      forward * cos + Cross(axis, forward) * std::sin(angle) + axis * (Dot(axis, forward) * (1 - cos));
  Add(particle.velocity, context.emitRotation * (direction * Draw(speed)));
}

void ControlpointVelocity::operator()(Particle& particle, const ParticleSpawnContext& context) const {
  const ParticleControlpoint& point = context.controlpoints[controlpoint];
  if (context.timePass > 0 && point.position != point.previousPosition)
    Add(particle.velocity, (point.position - point.previousPosition) * (Draw(share) / context.timePass));
}

void NoiseOffset::operator()(Particle& particle, const ParticleSpawnContext& context) const {
  const auto time = static_cast<float>(context.time * timeScale);
  const Vector3f at = Narrow(Wide(particle.position) * scale);
  Vector3d offset =
      Times(reach, {ParticleNoise::Fbm2(at.x(), time, octaves), ParticleNoise::Fbm2(time, at.y(), octaves),
                    ParticleNoise::Fbm2(at.z(), -time, octaves)});
  for (int axis = 0; axis < 3; ++axis)
    if (sign[axis] != 0) offset[axis] = std::copysign(offset[axis], sign[axis]);
  Add(particle.position, offset);
}

double Sequence::Next(SequencePlace& place) const {
  double next = place.position + (place.backwards ? -step : step);
  const bool beyond = next > 1.000000001;
  if (next < 0 || (beyond && atEnd == AtEnd::Mirror)) {
    next = beyond ? 2 - next : -next;
    place.backwards = !place.backwards;
  } else if (beyond) {
    next = atEnd == AtEnd::Wrap ? next - std::trunc(next) : 0;
  }
  return std::exchange(place.position, next);
}

void SequenceAroundControlpoint::operator()(Particle& particle, const ParticleSpawnContext& context,
                                            SequencePlace& place) const {
  const double angle = 2 * std::numbers::pi * sequence.bounds.At(sequence.Next(place));
  const ParticleControlpoint& point = context.controlpoints[controlpoint];
  Vector3d normal = linalg::Normalized(point.Turned(axis));
  if (normal == Vector3d{}) normal = {0, 0, 1};
  const auto [first, second] = PlaneAround(normal);
  const Vector3d outwards = first * std::cos(angle) + second * std::sin(angle);
  const Vector3d along = second * std::cos(angle) - first * std::sin(angle);

  const Vector3d relative = Wide(particle.position) - point.position, height = normal * Dot(relative, normal);
  particle.position = Narrow(point.position + height + outwards * Norm(relative - height));
  const Vector3d drawn = Draw(speed);
  Add(particle.velocity, along * drawn.x() + outwards * drawn.y() + normal * drawn.z());
}

void SequenceBetweenControlpoints::operator()(Particle& particle, const ParticleSpawnContext& context,
                                              SequencePlace& place) const {
  const double u = sequence.Next(place), middle = 1 - (2 * u - 1) * (2 * u - 1);
  const Vector3d from = context.controlpoints[start].position, line = context.controlpoints[end].position - from;
  const double length = Norm(line);
  if (!(length > 0)) return;

  const Vector3d direction = linalg::Normalized(line), offset = Wide(particle.position) - context.emitPlace;
  const Vector3d across = offset - direction * Dot(direction, offset);
  particle.position =
      Narrow(from + line * sequence.bounds.At(u) + across * (tapersOffset ? middle : 1) + arc * (middle * length));
  if (tapersVelocity) Scale(particle.velocity, middle);
  Scale(particle.size, sizeReduction * middle + (1 - sizeReduction));
}

}  // namespace zadaradud::particle_init
