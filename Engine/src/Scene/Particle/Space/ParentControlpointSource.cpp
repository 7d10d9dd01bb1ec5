#include "Scene/Particle/Space/ParentControlpointSource.h"

#include <utility>

#include "Scene/Particle/ParticleInstance.h"
#include "Scene/Particle/Space/ControlpointSet.h"

namespace zadaradud {
namespace {

using namespace particle_maths;

// What the points are stored relative to.
Vector3d BaseOf(const ControlpointFrame& frame) {
  return frame.worldSpace ? TranslationOf(frame.simulation) : Vector3d{};
}

}  // namespace

ParentControlpointSource::ParentControlpointSource(ControlpointSet& child) : set_(child) {
  for (std::size_t i = 0; i < set_.count_; ++i) {
    keepsWeights_ |= Records(i) && set_.points[i].inheritFlag;
    recordsAfterStep_ |= set_.space_.PerEvent() && set_.IsAnchored(i);
  }
}

bool ParentControlpointSource::Records(std::size_t point) const {
  return point < set_.count_ && (set_.IsAnchored(point) || set_.FollowsParent(point));
}

void ParentControlpointSource::Record(Row& row, std::size_t point, const Vector3d& base) const {
  row.places[point] = {set_.points[point].position + base, keepsWeights_ ? set_.points[point].weight : 1};
}

const ParentControlpointSource::Place* ParentControlpointSource::Recorded(const ParticleInstance& instance,
                                                                          std::size_t point) const {
  const bool known = instance.index < history_.size() && history_[instance.index].serial == instance.serial;
  return known && Records(point) ? &history_[instance.index].places[point] : nullptr;
}

void ParentControlpointSource::BeforeStep(const ControlpointFrame& frame, const ParticleInstance* instance) {
  Row* row = nullptr;
  bool continuing = false;
  if (instance) {
    if (instance->index >= history_.size()) history_.resize(instance->index + 1);
    row = &history_[instance->index];
    continuing = std::exchange(row->serial, instance->serial) == instance->serial;
    lastIndex_ = instance->index;
  }

  const Vector3d base = BaseOf(frame);
  for (std::size_t i = 0; i < set_.count_; ++i) {
    ParticleControlpoint& point = set_.points[i];
    point.fedByParent = false;
    if (row && set_.IsAnchored(i)) {
      const Place place = continuing ? row->places[i] : Place{point.offset};
      point.position = point.previousPosition = place.position - base;
      point.weight = place.weight;
      point.worldAdjusted = frame.worldSpace;
    } else if (set_.FollowsParent(i)) {
      Follow(i, frame, instance);
      if (!row) continue;
      point.previousPosition = continuing ? row->places[i].position - base : point.position;
      Record(*row, i, base);
    }
  }
}

void ParentControlpointSource::AfterStep(const ControlpointFrame& frame, const ParticleInstance& instance) {
  for (std::size_t i = 0; recordsAfterStep_ && i < set_.count_; ++i)
    if (Recorded(instance, i)) Record(history_[instance.index], i, BaseOf(frame));
}

// The parent's set holds the points of whichever of its instances stepped last.
ParentControlpointSource::Place ParentControlpointSource::ParentsPlace(std::size_t point, const Matrix4d& parents,
                                                                       const ParticleInstance* parentInstance) const {
  const ControlpointSet& parent = *set_.parent_;
  const ParentControlpointSource* const memory = parent.parentSource_.get();
  if (parentInstance && memory && memory->lastIndex_ != parentInstance->index)
    if (const Place* const recorded = memory->Recorded(*parentInstance, point)) return *recorded;

  const ParticleControlpoint& theirs = parent.points[point];
  Place place{theirs.position, theirs.weight};
  if (!parent.space_.WorldSpace()) return place;
  if (parentInstance && !theirs.fedByParent && !theirs.locked && parent.MovesWithInstance(point))
    place.position = Moved(parents, theirs.offset, 0) + Wide(parentInstance->origin);
  if (parent.previousSeeded_) place.position += TranslationOf(parents);
  return place;
}

void ParentControlpointSource::Follow(std::size_t i, const ControlpointFrame& frame, const ParticleInstance* instance) {
  ParticleControlpoint& point = set_.points[i];
  const ParticleSpace& parentSpace = set_.parent_->space_;
  const ParticleInstance* const parentInstance = instance ? instance->boundParent : nullptr;
  Matrix4d parents = parentSpace.SimulationTransform();
  if (parentInstance && !parentSpace.WorldSpace())
    parents = parents * linalg::Translation(Wide(parentInstance->origin));

  Matrix4d conversion = Matrix4d::Identity();
  if (!point.flag3 && !parentSpace.WorldSpace()) conversion = parents;
  if (!point.flag3 && !set_.space_.WorldSpace())
    conversion = Shifted(frame.inverse, instance ? -Wide(instance->origin) : Vector3d{}) * conversion;
  point.fedByParent = true;
  if (!linalg::AllFinite(conversion)) return;

  const ParticleControlpoint& theirs = set_.parent_->points[point.parentIndex];
  const Place place = ParentsPlace(point.parentIndex, parents, parentInstance);
  point.position = Moved(conversion, place.position, place.weight) - BaseOf(frame);
  point.weight = place.weight;
  point.rotation = linalg::Linear(conversion) * theirs.frameRotation * theirs.rotation;
  point.hasRotation = true;
  point.ClearFrameRotation();
}

}  // namespace zadaradud
