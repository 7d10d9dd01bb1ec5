#pragma once

#include <span>

#include "Scene/Puppet/BoneSimulation.h"
#include "Scene/Puppet/PuppetIkState.h"

namespace zadaradud {

// A link of a chain whose joints are points that fall and blow in the wind. They live in the world, so that the rope
// trails behind a layer that moves. Made by the solver for the length of a step; the points are in the state.
class IkRope {
 public:
  IkRope(const WPPuppet& puppet, PuppetIkState& state, const PuppetIkPlan::Link& link, std::span<Matrix4f> transforms);

  // Ties the rope to its ends, and lets the points between them fly for a frame.
  void Swing();
  // Brings neighbours nearer to their distance at rest, from the base outwards or from the end inwards.
  void ConstrainRope(bool forward);

 private:
  void TieEnd(const Vector3d& base);
  void Fly(std::uint32_t bone);
  Vector3d ModelPoint(std::uint32_t bone) const { return Transformed(state_.worldInverse, state_.positions[bone]); }
  void Place(std::uint32_t bone, const Vector3d& modelPoint);

  PuppetIkState& state_;
  const PuppetIkPlan::Link& link_;
  const std::span<Matrix4f> transforms_;
  const BoneSimulation& end_;    // its settings are those of the whole rope
  const std::size_t lastPoint_;  // on the path; the end is none unless it dangles
};

}  // namespace zadaradud
