// Turns and placements as poses need them, in double precision. Angles are radians and compose as Rz * Ry * Rx.
// What every bone needs in every frame is defined here, so that it is compiled into the loop over the bones.
#pragma once

#include <cmath>
#include <cstring>
#include <optional>

#include "Utils/Linalg.h"

namespace zadaradud {

struct Quat {
  double w = 1, x = 0, y = 0, z = 0;
};

inline double Dot(const Quat& a, const Quat& b) { return a.w * b.w + a.x * b.x + a.y * b.y + a.z * b.z; }
inline Quat Conjugate(const Quat& q) { return {q.w, -q.x, -q.y, -q.z}; }

inline Quat Mul(const Quat& a, const Quat& b) {
  return {a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z, a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
          a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x, a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w};
}

inline Quat WeightedSum(const Quat& a, double ofA, const Quat& b, double ofB) {
  return {a.w * ofA + b.w * ofB, a.x * ofA + b.x * ofB, a.y * ofA + b.y * ofB, a.z * ofA + b.z * ofB};
}

// No turn at all for a quaternion without a length.
inline Quat Normalized(const Quat& q) {
  const double squared = Dot(q, q);
  if (!(squared > 0) || std::isinf(squared)) return {};
  const double scale = 1 / std::sqrt(squared);
  return {q.w * scale, q.x * scale, q.y * scale, q.z * scale};
}

// Both go the shorter way. Slerp's result is as long as its arguments make it.
inline Quat Nlerp(const Quat& a, const Quat& b, double t) {
  return Normalized(WeightedSum(a, 1 - t, b, Dot(a, b) < 0 ? -t : t));
}
Quat Slerp(const Quat& a, const Quat& b, double t);

inline Matrix3d RotationOf(const Quat& q) {
  const auto [w, x, y, z] = q;
  return {1 - 2 * (y * y + z * z), 2 * (x * y + w * z),     2 * (x * z - w * y),
          2 * (x * y - w * z),     1 - 2 * (x * x + z * z), 2 * (y * z + w * x),
          2 * (x * z + w * y),     2 * (y * z - w * x),     1 - 2 * (x * x + y * y)};
}
Quat QuatFromRotation(const Matrix3d& rotation);
Quat QuatOfAngles(const Vector3d& angles);
Matrix3d MatrixOf(const Vector3d& angles);
Vector3d AnglesOf(const Matrix3d& rotation);
// The shortest turn from one direction to another. A vector without length stands for the x axis.
Quat Rotation(const Vector3d& from, const Vector3d& to);

// The direction of v; the fallback when it has none.
Vector3d DirectionOr(const Vector3d& v, const Vector3d& fallback = {1, 0, 0});

// A placement taken apart, as animations blend it: scaled, then turned, then moved.
struct Trs {
  Vector3d translation;
  Vector3d scale{1, 1, 1};
  Quat rotation;
};

inline Matrix4d Affine(const Matrix3d& m, const Vector3d& t) {
  return {m[0], m[1], m[2], 0, m[3], m[4], m[5], 0, m[6], m[7], m[8], 0, t[0], t[1], t[2], 1};
}

inline Matrix4d MatrixOf(const Trs& trs) {
  Matrix3d m = RotationOf(trs.rotation);
  for (int i = 0; i < 9; ++i) m[i] *= trs.scale[i / 3];
  return Affine(m, trs.translation);
}
// A mirrored placement gets a negative scale along x.
Trs TrsOf(const Matrix4f& m);

// Whatever a file has in a matrix's last row counts for nothing.
Matrix4d Widened(const Matrix4f& m);
// Nothing for a matrix that is next to flat.
std::optional<Matrix4d> InvertAffine(const Matrix4d& m);
// The directions of the three axes.
Matrix3d UnitColumns(const Matrix4f& m);

template <typename T>
Vector3d AxisOf(const linalg::Matrix<T, 4, 4>& m, int column) {
  return {m(0, column), m(1, column), m(2, column)};
}
template <typename T>
Vector3d PositionOf(const linalg::Matrix<T, 4, 4>& m) {
  return AxisOf(m, 3);
}
inline Vector3d Transformed(const Matrix4d& m, const Vector3d& p) {
  return AxisOf(m, 0) * p[0] + AxisOf(m, 1) * p[1] + AxisOf(m, 2) * p[2] + PositionOf(m);
}

// A pose holds finite numbers only: these leave it as it is when they are given others.
void SetPosition(Matrix4f& m, const Vector3d& position);
void SetLinear(Matrix4f& m, const Matrix3d& linear);
inline void StoreIfFinite(Matrix4f& to, const Matrix4f& m) {
  // Zero times anything finite is zero. Added up by columns, that is a few vector operations and one branch.
  using Column = float __attribute__((vector_size(16)));
  Column columns[4];
  std::memcpy(columns, m.data, sizeof columns);
  const Column zeros = (columns[0] * 0 + columns[1] * 0) + (columns[2] * 0 + columns[3] * 0);
  if (zeros[0] + zeros[1] + zeros[2] + zeros[3] == 0) to = m;
}

}  // namespace zadaradud
