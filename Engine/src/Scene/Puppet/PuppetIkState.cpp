#include "Scene/Puppet/PuppetIkState.h"

#include <algorithm>
#include <numbers>
#include <utility>

namespace zadaradud {

PuppetIkState::PuppetIkState(std::shared_ptr<const PuppetIkPlan> shared)
    : plan(std::move(shared)), targets(plan->targets.size(), Matrix4f::Identity()), weights(plan->linkIds.size()) {
  if (!plan->usesSceneForces) return;
  positions.resize(plan->restLengths.size());
  previousPositions.resize(positions.size());
  seeded.resize(positions.size());
}

void BeginPuppetIkFrame(PuppetIkState& state, double time, const Matrix4d& layerWorld) {
  constexpr double kLongestStep = 0.25;
  state.stepped = std::isfinite(time) && (!state.hasTime || time != state.time);
  state.dt = state.stepped && state.hasTime ? std::clamp(time - state.time, 0.0, kLongestStep) : 0;
  if (state.stepped) {
    state.time = time;
    state.hasTime = true;
  }
  if (!state.plan->usesSceneForces) return;
  state.world = layerWorld;
  const Matrix3d linear = Linear(layerWorld);
  const double volume = std::abs(Determinant(linear));
  state.inverseValid = std::isfinite(volume) && volume > 1e-12;
  if (state.inverseValid) state.worldInverse = Inverse(Affine(linear, PositionOf(layerWorld)));
}

void ApplyPuppetBoneLinks(const PuppetIkState& state, std::uint32_t bone, std::size_t& cursor,
                          std::span<Matrix4f> transforms) {
  const std::vector<PuppetIkPlan::BoneLink>& links = state.plan->boneLinks;
  for (; cursor < links.size() && links[cursor].bone == bone; ++cursor)
    if (const float weight = state.weights[links[cursor].slot]; std::isfinite(weight))
      BlendLink(transforms[bone], transforms[links[cursor].source], weight, false);
}

void BlendLink(Matrix4f& a, const Matrix4f& b, double weight, bool positionOnly) {
  SetPosition(a, PositionOf(a) * (1 - weight) + PositionOf(b) * weight);
  if (positionOnly) return;
  constexpr double kHalfTurn = std::numbers::pi_v<float>;
  const Vector3d from = AnglesOf(Linear(Widened(a)));
  Vector3d to = AnglesOf(Linear(Widened(b)));
  // Only in this direction is the shorter way taken: puppets are made for that.
  for (int i = 0; i < 3; ++i)
    if (to[i] - from[i] > kHalfTurn) to[i] -= 2 * kHalfTurn;
  Matrix3d axes = MatrixOf(from * (1 - weight) + to * weight);
  for (int i = 0; i < 3; ++i)
    axes.SetColumn(i, axes.Column(i) * ((1 - weight) * Norm(AxisOf(a, i)) + weight * Norm(AxisOf(b, i))));
  SetLinear(a, axes);
}

}  // namespace zadaradud
