// Bones that lag behind what carries them, spring back and sag.
#pragma once

#include "Scene/Puppet/BoneSimulation.h"
#include "Scene/Puppet/PoseMath.h"

namespace zadaradud {

// As constructed, the bone is at rest.
struct BonePhysicsState {
  Quat spin;        // its turn in a sixtieth of a second
  Vector3d angles;  // by which it is turned out of its animated pose
  Vector3d offset;  // by which it is moved out of it, in the world
  Vector3d velocity;
};

// `current` is where the animation puts the bone in the world now, and `previous` where it ended up the step before.
// Gives what to multiply the bone's matrix with, on the right. A step that would lead to numbers that aren't finite is
// not taken, and corrects nothing.
Matrix4d StepBonePhysics(const BoneSimulation& simulation, BonePhysicsState& state, const Matrix4d& current,
                         const Matrix4d& previous, double layerScale, double dt);

void ApplyBonePhysicsImpulse(BonePhysicsState& state, const Vector3d& linear, const Vector3d& angularDegrees);

}  // namespace zadaradud
