#include "Scene/Particle/Operators/ControlpointOperators.h"

#include <algorithm>
#include <limits>

namespace zadaradud::particle_op {
namespace {

using namespace particle_maths;
using linalg::Dot;
using linalg::Norm;
using linalg::SquaredNorm;

double ClosestPass(const Particle& p, const Vector3d& point) {
  const Vector3d from = Wide(p.previousPosition), move = Wide(p.position) - from;
  const double share = SquaredNorm(move) > 0 ? Clamp01(Dot(point - from, move) / SquaredNorm(move)) : 0;
  return Norm(from + move * share - point);
}

}  // namespace

void Delete(Particle& particle) { particle.lifetime = std::numeric_limits<float>::min(); }

void ControlpointAttract::operator()(const ParticleInfo& info) const {
  const Vector3d centre = info.controlpoints[controlpoint].position;
  const double strongest = info.forceTimePass * scale * speed();
  ForEachAlive(info, [&](Particle& p) {
    const Vector3d away = Wide(p.position) - centre;
    if (const double distance = Norm(away); distance > 0 && distance < threshold) {
      const double pull = strongest * (1 - distance / threshold);
      Add(p.velocity, away * (-(gentle ? std::min(pull, distance) : pull) * envelope(p) / distance));
    }
    if (deleteWithin && ClosestPass(p, centre) < *deleteWithin) Delete(p);
  });
}

void ReduceMovementNear::operator()(const ParticleInfo& info) const {
  const Vector3d centre = info.controlpoints[controlpoint].position;
  const double width = distance.max - distance.min;
  const double change = reduction.max == reduction.min ? 1 : reduction.max - reduction.min;
  ForEachAlive(info, [&](Particle& p) {
    const double beyond = Norm(Wide(p.position) - centre) - distance.min;
    const double share = width > 0 ? Clamp01(beyond / width) : beyond > 0;
    Scale(p.velocity, 1 - Clamp01((reduction.min + share * change) * info.timePass) * envelope(p));
  });
}

void MaintainDistance::operator()(const ParticleInfo& info) const {
  const ParticleControlpoint& point = info.controlpoints[controlpoint];
  const double pull = strength == 0 ? 1 : Clamp01(strength * info.timePass);
  Matrix3d intoFrame = linalg::Inverse(point.frameRotation);
  if (!linalg::AllFinite(intoFrame)) intoFrame = Matrix3d::Identity();
  ForEachAlive(info, [&](Particle& p) {
    const double share = envelope(p);
    Add(p.position, (point.position - point.previousPosition) * share);
    const Vector3d away = Wide(p.position) - point.position;
    if (const double length = Norm(intoFrame * away); length > 0)
      Add(p.position, away * (share * pull * (distance / length - 1)));
  });
}

void MaintainDistanceBetween::operator()(const ParticleInfo& info) const {
  const ParticleControlpoint &a = info.controlpoints[start], &b = info.controlpoints[end];
  const Vector3d before = b.previousPosition - a.previousPosition, now = b.position - a.position;
  if (SquaredNorm(before) < 1.4e-14 || SquaredNorm(now) < 1.4e-14) return;
  ForEachAlive(info, [&](Particle& p) {
    const double along = Dot(Wide(p.position) - a.previousPosition, before) / SquaredNorm(before);
    Add(p.position, (a.position - a.previousPosition + now * Clamp01(along) - before * along) * envelope(p));
  });
}

}  // namespace zadaradud::particle_op
