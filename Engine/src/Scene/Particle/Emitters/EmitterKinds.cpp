#include "Scene/Particle/Emitters/EmitterKinds.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Scene/Particle/Pictures/ParticleLayerImageSource.h"
#include "Utils/Random.h"

namespace zadaradud {

using namespace particle_maths;

Particle EmitterPlace::MakeParticle(const Vector3d& offset, const ParticleSpawnContext& context) const {
  const ParticleControlpoint& point = context.controlpoints[controlpoint];
  const auto turned = [&](Vector3d v) {
    if (controlpoint != 0) v = point.Turned(v);
    return point.hasFrameRotation ? point.frameRotation * v : v;
  };
  const Vector3d away = turned(offset);
  Vector3d direction = away;
  if (linalg::Norm(away) < 0.01) {
    for (int axis = 0; axis < 3; ++axis) direction[axis] = Random::get(-directions[axis], directions[axis]);
    direction = turned(direction);
  }
  const double drawnSpeed = Random::get(speed.min, speed.max);
  Particle particle;
  particle.position = Narrow(origin + away + point.position);
  particle.velocity = Narrow(linalg::Normalized(direction) * drawnSpeed);
  return particle;
}

Particle BoxEmitter::operator()(const ParticleSpawnContext& context) const {
  Vector3d offset;
  for (int axis = 0; axis < 3; ++axis) {
    const double u = Random::get(-1, 1) * place.directions[axis];
    offset[axis] = ((u > 0) - (u < 0)) * Mix(distance.min[axis], distance.max[axis], std::abs(u));
  }
  return place.MakeParticle(offset, context);
}

Particle SphereEmitter::operator()(const ParticleSpawnContext& context) const {
  const double x = Random::get(leastX, 1), angle = Random::get(0, 2 * std::numbers::pi);
  const double depth = std::cbrt(Random::get(0, 1)), around = depth * std::sqrt(std::max(0.0, 1 - x * x));
  const Vector3d inside = Times({depth * x, around * std::sin(angle), around * std::cos(angle)}, place.directions);
  Vector3d direction = linalg::Normalized(inside);
  for (int axis = 0; axis < 3; ++axis)
    if (sign[axis] != 0) direction[axis] = std::abs(direction[axis]) * sign[axis];
  return place.MakeParticle(direction * distance.At(linalg::Norm(inside)), context);
}

std::optional<Particle> LayerImageEmitter::operator()(const ParticleSpawnContext& context) const {
  const ParticleLayerImageSource* const source = link->source.get();
  if (!source || source->samples.empty()) return std::nullopt;
  const ParticleImageSample& sample = source->samples[Random::pick(0, static_cast<int>(source->samples.size()) - 1)];
  Vector3d aside;
  for (int axis = 0; offset && axis < 3; ++axis) aside[axis] = Random::get(offset->min[axis], offset->max[axis]);
  const Vector3d local = source->LocalPosition(sample, aside), world = Moved(source->transform, local);

  Particle particle;
  particle.position = Narrow(Moved(context.ownerTransform, world + source->drawnAside - context.drawnAside));
  if (takesColour) particle.color = {sample.colour[0] / 255.0f, sample.colour[1] / 255.0f, sample.colour[2] / 255.0f};
  if (const double step = context.frameTime > 0 ? context.frameTime : context.timePass; layerSpeed && step > 0) {
    const Vector3d move = Moved(context.ownerTransform, world - Moved(source->previousTransform, local), 0);
    particle.velocity = Narrow(move * (Random::get(layerSpeed->min, layerSpeed->max) / step));
  }
  return particle;
}

}  // namespace zadaradud
