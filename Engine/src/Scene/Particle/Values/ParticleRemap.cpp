#include "Scene/Particle/Values/ParticleRemap.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>

#include "Scene/Particle/ParticleMaths.h"
#include "Scene/Particle/ParticleNoise.h"

namespace zadaradud::ParticleRemap {
namespace {

using namespace particle_maths;
using linalg::Dot;
using linalg::Norm;
using linalg::Normalized;

Vector3d Thrice(double value) { return {value, value, value}; }

// Remaps speak of places in the world where the particles live there.
Vector3d WorldOffset(const ParticleSurroundings& frame) { return frame.worldSpace ? frame.ownerPosition : Vector3d{}; }

double ShareAlong(const Vector3d& point, const Vector3d& from, const Vector3d& to) {
  const double squared = linalg::SquaredNorm(to - from);
  return squared > 0 ? Dot(point - from, to - from) / squared : 0;
}

Vector3d Input(const Config& config, const Particle& p, const ParticleSurroundings& frame) {
  const Vector3d position = Wide(p.position), &point = frame.controlpoints[config.inputControlpoint0].position;
  switch (config.input) {
    case Quantity::LifetimeFraction:
      return Thrice(p.LifeFraction());
    case Quantity::MaxLifetime:
      return Thrice(p.initLifetime);
    case Quantity::Size:
      return Thrice(p.size * 0.5f);
    case Quantity::Opacity:
      return Thrice(p.alpha);
    case Quantity::Speed:
      return Thrice(Norm(Wide(p.velocity)));
    case Quantity::Rotation:
      return Thrice(p.rotation.z());
    case Quantity::AngularSpeed:
      return Thrice(p.angularVelocity.z());
    case Quantity::DistanceToControlpoint:
      return Thrice(Norm(position - point));
    case Quantity::PositionBetweenTwoControlpoints:
      return Thrice(ShareAlong(position, point, frame.controlpoints[config.inputControlpoint1].position));
    case Quantity::Runtime:
    case Quantity::ParticleSystemTime:
      return Thrice(frame.time);
    case Quantity::TimeOfDay:
      return Thrice(frame.timeOfDay);
    case Quantity::LayerTime:
      return Thrice(frame.sceneTime);
    case Quantity::Color:
      return Wide(p.color);
    case Quantity::Position:
      return position + WorldOffset(frame);
    case Quantity::Velocity:
      return Wide(p.velocity);
    case Quantity::Controlpoint:
      return point + WorldOffset(frame);
    case Quantity::DeltaToControlpoint:
      return point - position;
    case Quantity::DirectionToControlpoint:
      return Normalized(point - position);
    default:
      return frame.ownerPosition;
  }
}

// -1 for what names no single axis.
int AxisOf(Component component) {
  return component == Component::X ? 0 : component == Component::Y ? 1 : component == Component::Z ? 2 : -1;
}

Vector3d Reduced(const Vector3d& v, Component component) {
  switch (component) {
    case Component::Sum:
      return Thrice(v[0] + v[1] + v[2]);
    case Component::Average:
      return Thrice((v[0] + v[1] + v[2]) * 0.33333334);
    case Component::Max:
      return Thrice(std::ranges::max(v.data));
    case Component::Min:
      return Thrice(std::ranges::min(v.data));
    default:
      return AxisOf(component) < 0 ? v : Thrice(v[AxisOf(component)]);
  }
}

// At birth all particles share one noise; later each has its own, and another for each axis.
double Noise(const Config& config, float at, const Particle& p, int axis, bool initial) {
  if (initial) return ParticleNoise::Simplex1(at);
  constexpr std::int32_t kAxisSeeds[] = {0, 0x0B3924AD, 0x493A8E83};
  const std::int32_t seed = std::bit_cast<std::int32_t>(p.random) ^ kAxisSeeds[axis];
  return config.transform == Transform::FbmNoise ? ParticleNoise::OpenSimplex2Fbm(seed, at, 0, config.octaves)
                                                 : ParticleNoise::OpenSimplex2(seed, at, 0);
}

double Transformed(const Config& config, double u, const Particle& p, int axis, bool initial) {
  const double y = config.inputScale * u;
  switch (config.transform) {
    case Transform::None:
      return u;
    case Transform::Sine:
      return 0.5 + 0.5 * std::sin(std::numbers::pi * y - std::numbers::pi / 2);
    case Transform::Square:
      return (y < 0 ? 1 : 0) + std::nearbyint(y - std::trunc(y));
    case Transform::Saw:
      return (u < 0 ? 1 : 0) + (y - std::trunc(y));
    case Transform::Triangle:
      return 1 - std::abs(2 * std::abs(y - std::trunc(y)) - 1);
    default:
      return 0.5 + 0.5 * Noise(config, static_cast<float>(y), p, axis, initial);
  }
}

Vector3d Mapped(const Config& config, const Particle& p, const ParticleSurroundings& frame, bool initial) {
  Vector3d value = Input(config, p, frame);
  if (config.input >= Quantity::Color) value = Reduced(value, config.inputComponent);
  for (int axis = 0; axis < (config.output >= Quantity::Color ? 3 : 1); ++axis) {
    const double u = (value[axis] - config.inputMin[axis]) / config.inputSpan[axis];
    const double share = Transformed(config, config.clampInput ? Clamp01(u) : u, p, axis, initial);
    const double out = config.outputMin[axis] + share * config.outputSpan[axis];
    value[axis] = config.clampOutput ? Clamp01(out) : out;
  }
  return value;
}

// Lets the mapped value meet a current one.
struct Combine {
  const Config& config;
  Vector3d mapped;

  double operator()(double current, int axis = 0) const {
    switch (config.operation) {
      case Operation::Remap:
        return mapped[axis];
      case Operation::Multiply:
        return current * mapped[axis];
      case Operation::Add:
        return current + mapped[axis];
      case Operation::Subtract:
        return current - mapped[axis];
      default:
        return current;
    }
  }
  Vector3d operator()(Vector3d current) const {
    const int only = AxisOf(config.outputComponent);
    for (int axis = 0; axis < 3; ++axis)
      if (only < 0 || only == axis) current[axis] = (*this)(current[axis], axis);
    return current;
  }
};

Vector3d NewPosition(const Combine& combine, const Vector3d& position, const ParticleSurroundings& frame) {
  const Vector3d& point = frame.controlpoints[combine.config.outputControlpoint0].position;
  switch (combine.config.output) {
    case Quantity::DistanceToControlpoint:
      return point + Normalized(position - point) * combine(Norm(position - point));
    case Quantity::PositionBetweenTwoControlpoints: {
      const Vector3d& end = frame.controlpoints[combine.config.outputControlpoint1].position;
      const double share = ShareAlong(position, point, end);
      return position + (end - point) * (combine(share) - share);
    }
    case Quantity::Position:
      return combine(position + WorldOffset(frame)) - WorldOffset(frame);
    case Quantity::DeltaToControlpoint:
      return point - combine(point - position);
    case Quantity::DirectionToControlpoint:
      return point - Normalized(combine(Normalized(point - position))) * Norm(point - position);
    default:
      return position;
  }
}

void WriteParticle(const Combine& combine, Particle& p, const ParticleSurroundings& frame, bool initial) {
  const auto write = [&](float& field) { field = static_cast<float>(combine(field)); };
  switch (combine.config.output) {
    case Quantity::MaxLifetime: {
      const auto life = static_cast<float>(std::max(0.001, combine(p.initLifetime)));
      p.lifetime = initial ? life : life + (p.lifetime - p.initLifetime);
      p.initLifetime = life;
      break;
    }
    case Quantity::Size:
      p.size = static_cast<float>(2 * combine(p.size * 0.5));
      break;
    case Quantity::Opacity:
      write(p.alpha);
      break;
    case Quantity::Speed:
      if (const double speed = Norm(Wide(p.velocity)); speed > 0) Scale(p.velocity, combine(speed) / speed);
      break;
    case Quantity::Rotation:
      write(p.rotation[2]);
      break;
    case Quantity::AngularSpeed:
      write(p.angularVelocity[2]);
      break;
    case Quantity::Color:
      p.color = Narrow(combine(Wide(p.color)));
      break;
    case Quantity::Velocity:
      p.velocity = Narrow(combine(Wide(p.velocity)));
      break;
    default:
      p.position = Narrow(NewPosition(combine, Wide(p.position), frame));
  }
}

void WriteControlpoint(const Combine& combine, const ParticleSurroundings& frame, bool initial) {
  ParticleControlpoint& point = frame.controlpoints[combine.config.outputControlpoint0];
  const Vector3d current = point.position + WorldOffset(frame);
  const Vector3d result = combine.config.outputComponent <= Component::Z ? combine(current) : current;
  point.position = result - WorldOffset(frame);
  if (!initial) point.weight = static_cast<float>(result.z());
}

}  // namespace

void Apply(const Config& config, Particle& particle, const ParticleSurroundings& frame, bool initial) {
  if (config.input == Quantity::None || config.output == Quantity::None) return;
  const Combine combine{config, Mapped(config, particle, frame, initial)};
  if (config.output == Quantity::Controlpoint)
    WriteControlpoint(combine, frame, initial);
  else if (config.operation != Operation::None)
    WriteParticle(combine, particle, frame, initial);
}

}  // namespace zadaradud::ParticleRemap
