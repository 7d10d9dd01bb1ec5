#include "Scene/Particle/Space/ControlpointSet.h"

#include <algorithm>
#include <utility>

#include "Scene/Particle/ParticleInstance.h"
#include "Scene/Particle/Space/ParentControlpointSource.h"
#include "Scene/Scene.h"
#include "Scene/SceneNode.h"

namespace zadaradud {
namespace {

using namespace particle_maths;

bool TakesParticle(const ParticleControlpoint& point) {
  return !point.linkMouse && !point.followParent && !point.locked;
}

void MakeRelativeOnce(ParticleControlpoint& point, const ControlpointFrame& frame) {
  if (!frame.worldSpace || std::exchange(point.worldAdjusted, true)) return;
  point.previousPosition = point.position -= TranslationOf(frame.simulation);
}

Vector3d CursorOf(const Scene& scene) {
  if (scene.pointer) return Wide(scene.pointer->inScene);
  return {scene.canvasSize[0] / 2.0, scene.canvasSize[1] / 2.0, 0};
}

}  // namespace

void TurnControlpoint(ParticleControlpoint& point, const std::array<float, 3>& angles) {
  point.rotation = linalg::Linear(SceneNode::LocalTransOf({}, {1, 1, 1}, {angles[0], angles[1], angles[2]}));
  point.hasRotation = true;
}

ControlpointSet::ControlpointSet(Setup setup, const ParticleSpace& space, const ControlpointSet* parent)
    : points(setup.points),
      space_(space),
      parent_(parent),
      count_(setup.count),
      parentPointFeed_(parent ? setup.parentPointFeed : kNoFeed),
      override_(std::move(setup.instanceOverride)) {
  ApplyOverride();
  bool bound = false;
  for (std::size_t i = 0; parent && i < points.size(); ++i) {
    if (FollowsParent(i)) points[i].inheritFlag = parent->points[points[i].parentIndex].inheritFlag;
    bound |= i < count_ && (FollowsParent(i) || IsAnchored(i));
  }
  if (bound) parentSource_ = std::make_unique<ParentControlpointSource>(*this);
}

ControlpointSet::~ControlpointSet() = default;

bool ControlpointSet::PerInstance() const { return space_.PerEvent() && (parentSource_ || space_.WorldSpace()); }

bool ControlpointSet::FollowsParent(std::size_t i) const {
  const ParticleControlpoint& point = points[i];
  return parent_ && point.followParent && !point.linkMouse && !point.locked && point.parentIndex < parent_->count_;
}

bool ControlpointSet::IsAnchored(std::size_t i) const {
  return i < count_ && (points[i].locked || (i >= parentPointFeed_ && TakesParticle(points[i])));
}

void ControlpointSet::ApplyControlpointFrame(const Scene& scene, const ControlpointFrame& frame,
                                             ParticleInstance* instance, const ParticleInstance* feeder,
                                             const Vector3d& shift) {
  ApplyOverride();
  if (parentSource_) parentSource_->BeforeStep(frame, instance);
  UpdateMouseControlpoints(scene, frame);
  ApplyParentPointFeed(frame, instance, feeder);
  for (std::size_t i = 0; i < points.size(); ++i)
    if (!points[i].fedByParent) Place(i, frame, instance, shift);
  if (instance) instance->controlpointsSeeded = true;
  if (!std::exchange(previousSeeded_, true)) SaveControlpointFrame(nullptr);
}

void ControlpointSet::ApplyOverride() {
  if (!override_ || !override_->enabled) return;
  for (std::size_t i = 0; i < points.size(); ++i) {
    ParticleControlpoint& point = points[i];
    if (point.followParent || point.locked) continue;
    if (override_->controlpointSet[i] && !point.linkMouse) {
      point.offset = Wide(override_->controlpoint[i]);
      if (!IsWorldOffset(i)) point.position = point.offset;
    }
    if (override_->controlpointangleSet[i]) TurnControlpoint(point, override_->controlpointangle[i]);
  }
}

void ControlpointSet::UpdateMouseControlpoints(const Scene& scene, const ControlpointFrame& frame) {
  const Vector3d cursor = CursorOf(scene) - frame.drawnAside;
  for (ParticleControlpoint& point : points)
    if (point.linkMouse && !point.locked) point.position = space_.FromWorld(cursor);
}

void ControlpointSet::ApplyParentPointFeed(const ControlpointFrame& frame, const ParticleInstance* instance,
                                           const ParticleInstance* feeder) {
  if (parentPointFeed_ >= points.size()) return;
  for (std::size_t i = parentPointFeed_; i < points.size(); ++i) {
    if (!TakesParticle(points[i])) continue;
    MakeRelativeOnce(points[i], frame);
    points[i].fedByParent = true;
  }
  if (!feeder) return;

  const Matrix4d parents = parent_->space_.SimulationTransform();
  const Matrix4d toWorld = parent_->space_.WorldSpace() ? linalg::Translation(TranslationOf(parents))
                                                        : parents * linalg::Translation(Wide(feeder->origin));
  const Matrix4d conversion = frame.OwnerTransform(instance ? Wide(instance->origin) : Vector3d{}) * toWorld;
  if (!linalg::AllFinite(conversion)) return;

  std::size_t i = parentPointFeed_;
  for (const Particle& particle : feeder->particles) {
    if (i == points.size() || !TakesParticle(points[i])) break;
    if (particle.lifetime != 0) points[i++].position = Moved(conversion, Wide(particle.position));
  }
}

void ControlpointSet::Place(std::size_t i, const ControlpointFrame& frame, const ParticleInstance* instance,
                            const Vector3d& shift) {
  ParticleControlpoint& point = points[i];
  if (point.locked) return MakeRelativeOnce(point, frame);
  if (!frame.worldSpace) {
    point.ClearFrameRotation();
    if (IsWorldOffset(i) && frame.inverseFinite) point.position = Moved(frame.inverse, point.offset);
    return;
  }

  if (IsWorldOffset(i)) {
    point.position = point.offset - TranslationOf(frame.simulation);
    point.ClearFrameRotation();
  } else {
    point.frameRotation = linalg::Linear(frame.simulation);
    point.hasFrameRotation = true;
    if (!point.linkMouse)
      point.position = point.frameRotation * point.offset + (instance ? Wide(instance->origin) : Vector3d{});
  }
  if (!instance) return;
  point.previousPosition = frame.savedPrevious[i] + (MovesWithInstance(i) ? shift : Vector3d{});
  if (!instance->controlpointsSeeded) point.previousPosition = point.position;
}

void ControlpointSet::AfterInstanceStep(const ControlpointFrame& frame, const ParticleInstance& instance) {
  if (parentSource_) parentSource_->AfterStep(frame, instance);
}

// Instances in the world share the points, so those are kept without the place of the one that had them last.
void ControlpointSet::SaveControlpointFrame(const ParticleInstance* last) {
  const bool shared = last && space_.WorldSpace() && space_.PerEvent();
  for (std::size_t i = 0; i < points.size(); ++i) {
    points[i].previousPosition = points[i].position;
    if (shared && !points[i].fedByParent && MovesWithInstance(i)) points[i].previousPosition -= Wide(last->origin);
  }
}

void ControlpointSet::LoadPrevious(ControlpointFrame& frame) const {
  std::ranges::transform(points, frame.savedPrevious.begin(), &ParticleControlpoint::previousPosition);
}

void ControlpointSet::KeepWorldPositions(const Vector3d& move) {
  for (std::size_t i = 0; i < points.size(); ++i) {
    if (!IsAnchored(i) || !points[i].worldAdjusted) continue;
    points[i].position -= move;
    points[i].previousPosition -= move;
  }
}

}  // namespace zadaradud
