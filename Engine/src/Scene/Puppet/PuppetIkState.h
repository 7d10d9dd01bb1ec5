// Inverse kinematics as one layer works it out, frame by frame. The transforms that these functions change are those of
// all the puppet's bones, in the model's space; they stay finite.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "Scene/Puppet/PuppetIkPlan.h"

namespace zadaradud {

struct SceneForceState;
struct WPPuppet;

struct PuppetIkState {
  explicit PuppetIkState(std::shared_ptr<const PuppetIkPlan> plan);

  std::shared_ptr<const PuppetIkPlan> plan;
  std::shared_ptr<const SceneForceState> sceneForces;  // null: ropes feel nothing

  // The animations write these in every frame.
  std::vector<Matrix4f> targets;
  std::vector<float> weights;  // by slot

  // The points of ropes, by bone, in the world. Empty without ropes.
  std::vector<Vector3d> positions, previousPositions;
  std::vector<bool> seeded;  // the ropes that hang on the bone have their points
  Matrix4d world = Matrix4d::Identity(), worldInverse = Matrix4d::Identity();
  bool inverseValid = true;

  double time = 0, dt = 0;  // seconds
  bool hasTime = false;
  bool stepped = false;  // the frame is a new one
};

void BeginPuppetIkFrame(PuppetIkState& state, double time, const Matrix4d& layerWorld);

// Draws the bone to those that it is linked with. The cursor starts at 0 and is carried from one bone to the next.
void ApplyPuppetBoneLinks(const PuppetIkState& state, std::uint32_t bone, std::size_t& cursor,
                          std::span<Matrix4f> transforms);

// Moves `a` a share of the way to `b`.
void BlendLink(Matrix4f& a, const Matrix4f& b, double weight, bool positionOnly);

// Bends a chain so that its ends reach their targets, lets its ropes swing, and turns its bones along the result.
void SolvePuppetIk(const WPPuppet& puppet, PuppetIkState& state, std::size_t chain, std::span<Matrix4f> transforms);

}  // namespace zadaradud
