#include "Scene/Particle/Space/ParticleSpace.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Scene/DrawnPlace.h"
#include "Scene/Particle/ParticleMaths.h"

namespace zadaradud {
namespace {

using namespace particle_maths;

bool KeepsAxes(const SceneNode* node) {
  return node && node->Scale() == Vector3f{1, 1, 1} &&
         std::ranges::all_of(node->Rotation().data, [](float angle) { return std::abs(angle) <= 1e-5f; });
}

}  // namespace

Matrix4d ControlpointFrame::OwnerTransform(const Vector3d& origin) const {
  if (worldSpace) return linalg::Translation(-TranslationOf(simulation));
  return Shifted(inverseFinite ? inverse : Matrix4d::Identity(), -origin);
}

ParticleSpace::ParticleSpace(std::weak_ptr<SceneNode> owner, bool worldSpace, bool perEvent,
                             const ParticleSpace* parent)
    : owner_(std::move(owner)), parent_(parent), worldSpace_(worldSpace), perEvent_(perEvent) {
  if (!parent) return;
  followsParentFrame_ = parent->followsParentFrame_ || (parent->worldSpace_ && perEvent);
  sameFrameAsParent_ = parent->worldSpace_ == worldSpace && (worldSpace || KeepsAxes(owner_.lock().get()));
}

Matrix4d ParticleSpace::SimulationTransform() const {
  const std::shared_ptr<SceneNode> owner = owner_.lock();
  if (!owner) return Matrix4d::Identity();
  if (!followsParentFrame_) return owner->WorldTrans();
  const Matrix4d above = parent_->SimulationTransform();
  return (perEvent_ && parent_->worldSpace_ ? linalg::Translation(TranslationOf(above)) : above) *
         owner->GetLocalTrans();
}

ControlpointFrame ParticleSpace::PrepareControlpointFrame(const Scene& scene) const {
  ControlpointFrame frame;
  if (const std::shared_ptr<SceneNode> owner = owner_.lock()) {
    frame.valid = true;
    frame.worldSpace = worldSpace_;
    frame.simulation = SimulationTransform();
    frame.ownerPosition = TranslationOf(worldSpace_ ? frame.simulation : owner->WorldTrans());
    frame.drawnAside = DrawnAside(scene, *owner);
    if (!worldSpace_) {
      frame.inverse = linalg::Inverse(frame.simulation);
      frame.inverseFinite = linalg::AllFinite(frame.inverse);
    }
  }
  if (perEvent_ && !sameFrameAsParent_) {
    const Matrix3d rotation =
        linalg::Linear(parent_->worldSpace_ ? frame.inverse : frame.inverse * parent_->SimulationTransform());
    if (linalg::AllFinite(rotation)) frame.parentRotation = rotation;
  }
  return frame;
}

Vector3d ParticleSpace::FromWorld(const Vector3d& place) const {
  const std::shared_ptr<SceneNode> owner = owner_.lock();
  if (!owner) return place;
  if (worldSpace_) return place - TranslationOf(owner->WorldTrans());
  const Matrix4d inverse = linalg::Inverse(owner->WorldTrans());
  return linalg::AllFinite(inverse) ? Moved(inverse, place) : place;
}

}  // namespace zadaradud
