#include "Scene/Puppet/PoseMath.h"

#include <algorithm>

namespace zadaradud {
namespace {

constexpr double kParallel = 0.9999999;  // the cosine beyond which two directions count as one

}  // namespace

Quat Slerp(const Quat& a, const Quat& b, double t) {
  const double dot = Dot(a, b), side = dot < 0 ? -1 : 1;
  if (std::abs(dot) > kParallel) return WeightedSum(a, 1 - t, b, side * t);
  const double angle = std::acos(std::abs(dot)), sine = std::sin(angle);
  return WeightedSum(a, std::sin((1 - t) * angle) / sine, b, side * std::sin(t * angle) / sine);
}

Quat QuatFromRotation(const Matrix3d& r) {
  const double trace = r(0, 0) + r(1, 1) + r(2, 2);
  const double wx = r(2, 1) - r(1, 2), wy = r(0, 2) - r(2, 0), wz = r(1, 0) - r(0, 1);
  const double xy = r(0, 1) + r(1, 0), xz = r(0, 2) + r(2, 0), yz = r(1, 2) + r(2, 1);
  // Each is the quaternion times four times its largest component.
  if (trace > 0) return Normalized(Quat{1 + trace, wx, wy, wz});
  if (r(0, 0) > r(1, 1) && r(0, 0) > r(2, 2)) return Normalized(Quat{wx, 1 + 2 * r(0, 0) - trace, xy, xz});
  if (r(1, 1) > r(2, 2)) return Normalized(Quat{wy, xy, 1 + 2 * r(1, 1) - trace, yz});
  return Normalized(Quat{wz, xz, yz, 1 + 2 * r(2, 2) - trace});
}

Quat QuatOfAngles(const Vector3d& angles) {
  const Vector3d half = angles * 0.5;
  const Quat x{std::cos(half[0]), std::sin(half[0]), 0, 0}, y{std::cos(half[1]), 0, std::sin(half[1]), 0},
      z{std::cos(half[2]), 0, 0, std::sin(half[2])};
  return Mul(z, Mul(y, x));
}

Matrix3d MatrixOf(const Vector3d& angles) { return RotationOf(QuatOfAngles(angles)); }

Vector3d AnglesOf(const Matrix3d& m) {
  const double z = std::atan2(m(1, 0), m(0, 0)), sine = std::sin(z), cosine = std::cos(z);
  return {std::atan2(sine * m(0, 2) - cosine * m(1, 2), cosine * m(1, 1) - sine * m(0, 1)),
          std::atan2(-m(2, 0), std::hypot(m(2, 1), m(2, 2))), z};
}

Quat Rotation(const Vector3d& from, const Vector3d& to) {
  const Vector3d a = DirectionOr(from), b = DirectionOr(to);
  const double dot = Dot(a, b);
  if (dot > kParallel) return {};
  if (dot < -kParallel) {
    Vector3d axis = Cross(a, {1, 0, 0});
    if (SquaredNorm(axis) < 0x1p-23) axis = Cross(a, {0, 1, 0});
    axis = DirectionOr(axis);
    return {0, axis[0], axis[1], axis[2]};
  }
  const double length = std::sqrt(2 * (1 + dot));
  const Vector3d axis = Cross(a, b) * (1 / length);
  return {length / 2, axis[0], axis[1], axis[2]};
}

Vector3d DirectionOr(const Vector3d& v, const Vector3d& fallback) {
  const double length = Norm(v);
  return length > 1e-12 && std::isfinite(length) ? v * (1 / length) : fallback;
}

Trs TrsOf(const Matrix4f& m) {
  Trs trs{.translation = PositionOf(m)};
  for (int i = 0; i < 3; ++i) trs.scale[i] = Norm(AxisOf(m, i));
  Matrix3d axes = UnitColumns(m);
  if (Determinant(Linear(Widened(m))) < 0) {
    trs.scale[0] = -trs.scale[0];
    axes.SetColumn(0, -axes.Column(0));
  }
  trs.rotation = QuatFromRotation(axes);
  return trs;
}

Matrix4d Widened(const Matrix4f& m) {
  return {m[0], m[1], m[2], 0, m[4], m[5], m[6], 0, m[8], m[9], m[10], 0, m[12], m[13], m[14], 1};
}

std::optional<Matrix4d> InvertAffine(const Matrix4d& m) {
  const Matrix3d linear = Linear(m);
  const double volume = std::abs(Determinant(linear));
  const double upright = Norm(AxisOf(m, 0)) * Norm(AxisOf(m, 1)) * Norm(AxisOf(m, 2));
  if (!std::isfinite(volume) || !(upright > 0) || !(volume > upright * 1e-12)) return std::nullopt;
  const Matrix3d back = Inverse(linear);
  const Matrix4d inverse = Affine(back, -(back * PositionOf(m)));
  return AllFinite(inverse) ? std::optional(inverse) : std::nullopt;
}

Matrix3d UnitColumns(const Matrix4f& m) {
  Matrix3d axes = Matrix3d::Identity();
  for (int i = 0; i < 3; ++i) axes.SetColumn(i, DirectionOr(AxisOf(m, i), axes.Column(i)));
  return axes;
}

void SetPosition(Matrix4f& m, const Vector3d& position) {
  if (const Vector3f narrow = position.Cast<float>(); AllFinite(narrow)) std::copy_n(narrow.data, 3, m.data + 12);
}

void SetLinear(Matrix4f& m, const Matrix3d& linear) { StoreIfFinite(m, Affine(linear, PositionOf(m)).Cast<float>()); }

}  // namespace zadaradud
