#include "Scene/Puppet/BonePhysics.h"

#include <algorithm>
#include <numbers>

namespace zadaradud {
namespace {

using enum BoneSimulation::Flag;

constexpr double kRadiansPerDegree = std::numbers::pi_v<float> / 180;
constexpr double kDegreesPerRadian = 57.295780181884766;

Vector3d DirectionOrZero(const Vector3d& v) {
  const double length = Norm(v);
  return std::isnormal(length) ? v * (1 / length) : Vector3d{};
}

// A bone that points the opposite way swings round within the picture's plane, if it can.
Quat TurnBetween(const Vector3d& from, const Vector3d& to) {
  if (from == Vector3d{} || to == Vector3d{}) return {};
  if (Dot(from, to) >= -0.9999999) return Rotation(from, to);
  Vector3d axis = Cross(Vector3d{0, 0, 1}, from);
  if (SquaredNorm(axis) < 0x1p-23) axis = Cross(Vector3d{1, 0, 0}, from);
  axis = DirectionOrZero(axis);
  return {std::cos(std::numbers::pi / 2), axis[0], axis[1], axis[2]};
}

Quat PartOf(const Quat& turn, double share) { return Slerp({}, turn, std::min(1.0, share)); }

// Unlike std::clamp, it has an answer for limits that a file gives in the wrong order.
double Within(double value, double low, double high) { return std::min(std::max(value, low), high); }

Quat LimitedSpin(const Quat& spin, double mostDegrees) {
  const auto limited = [&](double component) {
    const double degrees = 2 * std::atan(component / spin.w) * kDegreesPerRadian;
    return std::tan(Within(degrees, -mostDegrees, mostDegrees) * kRadiansPerDegree / 2);
  };
  return Normalized(Quat{1, limited(spin.x), limited(spin.y), limited(spin.z)});
}

// What a limit takes from the angles it takes from the spin too, so that the bone doesn't press on against it.
void KeepWithinLimits(const BoneSimulation& bone, BonePhysicsState& state) {
  if (!bone.Has(AngleLimits)) return;
  const Vector3d wanted = state.angles;
  for (int i = 0; i < 3; ++i) state.angles[i] = Within(wanted[i], bone.angleMin[i], bone.angleMax[i]);
  state.spin = Mul(Conjugate(QuatOfAngles(wanted - state.angles)), state.spin);
}

void HoldLockedAngles(const BoneSimulation& bone, Vector3d& angles) {
  for (int i = 0; i < 3; ++i)
    if (bone.Has(LockedAngleX << i)) angles[i] = 0;
}

// `tip` is where the bone's tip is and `target` where it was, both in the bone's space.
void Turn(const BoneSimulation& bone, const Vector3d& tip, const Vector3d& target, double dt, BonePhysicsState& state) {
  constexpr double kFastestPull = 900, kStepsPerSecond = 60;
  const bool sprung = !bone.Has(FreeMode);
  const double pull = std::min(kFastestPull * dt, Norm(tip - target));
  const Quat lag = TurnBetween(DirectionOrZero(tip), DirectionOrZero(target));
  state.spin = Mul(state.spin, PartOf(lag, pull * bone.rotationInertia * kRadiansPerDegree));
  if (sprung)
    state.spin = Mul(state.spin, PartOf(QuatOfAngles(-state.angles), bone.rotationStiffness * kRadiansPerDegree * dt));
  if (bone.Has(SpinLimit)) state.spin = LimitedSpin(state.spin, bone.twistMax);

  // Each of the angles comes out within half a turn.
  state.angles = AnglesOf(RotationOf(PartOf(state.spin, kStepsPerSecond * dt)) * MatrixOf(state.angles));
  if (sprung) HoldLockedAngles(bone, state.angles);
  KeepWithinLimits(bone, state);
  if (!sprung) HoldLockedAngles(bone, state.angles);
  state.spin = Slerp(state.spin, {}, std::min(1.0, bone.rotationDamping * dt));
}

Vector3d HoldAndCap(const BoneSimulation& bone, Vector3d offset, const Matrix4d& current, double layerScale) {
  for (int i = 0; i < 3; ++i) {
    const Vector3d axis = AxisOf(current, i);
    if (bone.Has(LockedAxisX << i) && SquaredNorm(axis) > 0) offset -= axis * (Dot(offset, axis) / SquaredNorm(axis));
  }
  const double most = bone.maxTranslation * layerScale, length = Norm(offset);
  return most > 0 && length > most ? offset * (most / length) : offset;
}

void Move(const BoneSimulation& bone, const Matrix4d& current, const Matrix4d& previous, double layerScale, double dt,
          BonePhysicsState& state) {
  if (bone.Has(Gravity)) state.velocity += bone.gravityDirection.Cast<double>() * (bone.mass * dt * 1000);
  const double inertia = bone.translationInertia;
  const Vector3d behind = state.offset * (1 - inertia) + (PositionOf(previous) - PositionOf(current)) * inertia;
  if (!bone.Has(FreeMode)) state.velocity -= behind * (bone.translationStiffness * dt);
  state.offset = HoldAndCap(bone, behind + state.velocity * dt, current, layerScale);
  state.velocity *= 1 - std::min(1.0, bone.translationDamping * dt);
}

bool IsFinite(const BonePhysicsState& state) {
  return std::isfinite(Dot(state.spin, state.spin)) && AllFinite(state.angles) && AllFinite(state.offset) &&
         AllFinite(state.velocity);
}

}  // namespace

Matrix4d StepBonePhysics(const BoneSimulation& bone, BonePhysicsState& state, const Matrix4d& current,
                         const Matrix4d& previous, double layerScale, double dt) {
  const Matrix3d toBone = Inverse(Linear(current));
  if (!AllFinite(toBone) || !std::isfinite(Determinant(Linear(current)))) return Matrix4d::Identity();

  BonePhysicsState next = state;
  if (bone.Has(Turns)) {
    const Vector3d restingTip = bone.tipPoint.Cast<double>(), turnedTip = MatrixOf(state.angles) * restingTip;
    Vector3d tip = toBone * state.offset + turnedTip;
    if (bone.Has(Gravity)) {
      // The tip is put against the weight that acts across the bone, so that the pull back turns it along with it.
      const Vector3d weight = toBone * bone.gravityDirection.Cast<double>() * (bone.mass * layerScale);
      const Vector3d along = DirectionOrZero(turnedTip);
      tip -= weight - along * Dot(weight, along);
    }
    Turn(bone, tip, toBone * (Transformed(previous, restingTip) - PositionOf(current)), dt, next);
  }
  if (bone.Has(Moves)) Move(bone, current, previous, layerScale, dt, next);
  if (!IsFinite(next)) return Matrix4d::Identity();
  state = next;
  return Affine(MatrixOf(state.angles), toBone * state.offset);
}

void ApplyBonePhysicsImpulse(BonePhysicsState& state, const Vector3d& linear, const Vector3d& angularDegrees) {
  if (AllFinite(state.velocity + linear)) state.velocity += linear;
  state.spin = Mul(state.spin, QuatOfAngles(angularDegrees * kRadiansPerDegree));
}

}  // namespace zadaradud
