#include "Scene/Particle/Operators/CollisionOperators.h"

#include <cmath>

#include "Scene/Particle/Operators/ControlpointOperators.h"

namespace zadaradud::particle_op {
namespace {

using namespace particle_maths;
using linalg::Dot;
using linalg::Norm;

const ParticleControlpoint* AnchorOf(const CollisionResponse& response, const ParticleInfo& info) {
  return response.controlpoint ? &info.controlpoints[*response.controlpoint] : nullptr;
}

// Out of a ball, unless the particle is at its very centre. False when it is not inside.
bool PushOut(Particle& p, const Vector3d& centre, double radius, const CollisionResponse& response) {
  const Vector3d away = Wide(p.position) - centre;
  const double distance = Norm(away);
  if (distance > 0 && distance < radius) response(p, away * (1 / distance), radius - distance);
  return distance < radius;
}

Vector3d NearestOnAxis(const ParticleCapsule& capsule, const Vector3d& point) {
  const Vector3d axis = capsule.b - capsule.a;
  const double squared = linalg::SquaredNorm(axis);
  return squared > 0 ? capsule.a + axis * Clamp01(Dot(point - capsule.a, axis) / squared) : capsule.a;
}

}  // namespace

void CollisionResponse::operator()(Particle& particle, const Vector3d& normal, double depth) const {
  Add(particle.position, normal * depth);
  const Vector3d across = normal * Dot(Wide(particle.velocity), normal);
  if (behavior == Behavior::Bounce) Add(particle.velocity, across * -(1 + bounceFactor));
  if (behavior == Behavior::Slide) Add(particle.velocity, -across);
  if (behavior == Behavior::Stop) particle.velocity = {};
  if (behavior == Behavior::Delete) Delete(particle);
  if (stopsSpin) particle.angularVelocity = {};
}

void CollisionPlane::operator()(const ParticleInfo& info) const {
  const ParticleControlpoint* const anchor = AnchorOf(response, info);
  const Vector3d up = anchor ? anchor->Turned(normal) : normal;
  const double level = anchor ? Dot(up, anchor->position) : distance;
  ForEachAlive(info, [&](Particle& p) {
    if (const double depth = level - Dot(up, Wide(p.position)); depth > 0) response(p, up, depth);
  });
}

void CollisionSphere::operator()(const ParticleInfo& info) const {
  const ParticleControlpoint* const anchor = AnchorOf(response, info);
  const Vector3d centre = anchor ? anchor->position : origin;
  ForEachAlive(info, [&](Particle& p) { PushOut(p, centre, radius, response); });
}

void CollisionBounds::operator()(const ParticleInfo& info) const {
  const Matrix3d axes = linalg::Linear(info.ownerTransform);
  const Vector3d x = axes.Column(0), y = axes.Column(1), near = TranslationOf(info.ownerTransform);
  const Vector3d far = near + x * info.sceneSize.x() + y * info.sceneSize.y();
  struct Edge {
    Vector3d normal, through;
  };
  // Under a scaled layer the axes have another length than 1, which would multiply both the push and the bounce.
  const Vector3d right = linalg::Normalized(x), up = linalg::Normalized(y);
  const Edge edges[] = {{-up, far}, {-right, far}, {up, near}, {right, near}};
  ForEachAlive(info, [&](Particle& p) {
    for (const auto& [normal, through] : edges)
      if (const double depth = Dot(normal, through - Wide(p.position)); depth > 0) return response(p, normal, depth);
  });
}

void CollisionQuad::operator()(const ParticleInfo& info) const {
  const ParticleControlpoint* const anchor = AnchorOf(response, info);
  const auto placed = [&](const Vector3d& axis) { return anchor ? anchor->Turned(axis) : axis; };
  const Vector3d side = linalg::Normalized(linalg::Cross(normal, forward));
  const Vector3d front = placed(normal), right = placed(side);
  const Vector3d up = placed(linalg::Normalized(linalg::Cross(side, normal)));
  const Vector3d centre = anchor ? anchor->position : origin;
  ForEachAlive(info, [&](Particle& p) {
    const Vector3d at = Wide(p.position) - centre;
    const bool crossed = Dot(Wide(p.previousPosition) - centre, front) > 0 && Dot(at, front) <= 0;
    if (crossed && std::abs(Dot(at, up)) < size.y() / 2 && std::abs(Dot(at, right)) < size.x() / 2)
      response(p, front, -1.05 * Dot(at, front));
  });
}

void CollisionModel::operator()(const ParticleInfo& info) const {
  if (!source->provider) return;
  std::vector<ParticleCapsule>& capsules = source->capsules;
  capsules.clear();
  source->provider(capsules);
  const Matrix4d& m = info.ownerTransform;
  const double scale = std::cbrt(std::abs(linalg::Determinant(linalg::Linear(m))));
  for (ParticleCapsule& c : capsules) c = {Moved(m, c.a), Moved(m, c.b), c.radius * scale};

  const std::size_t slices = info.particles.size() / 10000 + 1;
  for (std::size_t i = 0; i < info.particles.size(); ++i) {
    Particle& p = info.particles[i];
    if (!p.Alive() || i / 4 % slices != info.step % slices) continue;
    for (auto c = capsules.rbegin(); c != capsules.rend(); ++c)
      if (PushOut(p, NearestOnAxis(*c, Wide(p.position)), c->radius, response)) break;
  }
}

}  // namespace zadaradud::particle_op
