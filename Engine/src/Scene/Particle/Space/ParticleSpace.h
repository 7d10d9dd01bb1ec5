#pragma once

#include <array>
#include <memory>
#include <optional>

#include "Scene/Particle/ParticleControlpoint.h"

namespace zadaradud {

class Scene;
class SceneNode;

// Where a sub-system's space lies during one step. Without an owner, it is the world's.
struct ControlpointFrame {
  // From the world into the space of particles whose instance stands at `origin`.
  Matrix4d OwnerTransform(const Vector3d& origin) const;

  bool valid = false;                          // the owner exists
  bool worldSpace = false;                     // and the particles live in the world
  Matrix4d simulation = Matrix4d::Identity();  // to the world
  Matrix4d inverse = Matrix4d::Identity();     // of that, where the particles don't live in the world
  bool inverseFinite = false;
  Vector3d ownerPosition;
  Vector3d drawnAside;                     // how far from there the particles are drawn
  std::optional<Matrix3d> parentRotation;  // from the parent's space, for a child whose axes are others
  std::array<Vector3d, kControlpointCount> savedPrevious;
};

// The space that a sub-system simulates in: its owner node's own, or the world's. Particles in the world are stored
// relative to where the owner is, along the world's axes.
class ParticleSpace {
 public:
  // `perEvent`: the sub-system is a child that its parent's particles start.
  ParticleSpace(std::weak_ptr<SceneNode> owner, bool worldSpace, bool perEvent, const ParticleSpace* parent);

  bool WorldSpace() const { return worldSpace_; }
  bool PerEvent() const { return perEvent_; }
  // Its particles can't be drawn with the owner's own place in the world.
  bool DrawnApart() const { return worldSpace_ || followsParentFrame_; }

  Matrix4d SimulationTransform() const;
  ControlpointFrame PrepareControlpointFrame(const Scene& scene) const;
  // From the world, as it is without what moves the particles when they are drawn.
  Vector3d FromWorld(const Vector3d& place) const;

 private:
  std::weak_ptr<SceneNode> owner_;
  const ParticleSpace* parent_;  // null at the top
  bool worldSpace_, perEvent_;
  bool followsParentFrame_ = false;  // it, or an ancestor, starts at particles in the world
  bool sameFrameAsParent_ = true;
};

}  // namespace zadaradud
