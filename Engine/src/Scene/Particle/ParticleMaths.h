// Particles are stored as floats, and most work on them is done in doubles.
#pragma once

#include <array>

#include "Utils/Linalg.h"

namespace zadaradud::particle_maths {

inline Vector3d Wide(const Vector3f& v) { return {v[0], v[1], v[2]}; }
inline Vector3d Wide(const std::array<float, 3>& v) { return {v[0], v[1], v[2]}; }
inline Vector3f Narrow(const Vector3d& v) { return v.Cast<float>(); }

inline void Add(Vector3f& field, const Vector3d& v) { field = Narrow(Wide(field) + v); }
inline void Scale(Vector3f& field, double factor) { field = Narrow(Wide(field) * factor); }
inline void Scale(float& field, double factor) { field = static_cast<float>(field * factor); }

inline Vector3d Times(const Vector3d& a, const Vector3d& b) { return {a[0] * b[0], a[1] * b[1], a[2] * b[2]}; }

template <class T>
T Mix(const T& from, const T& to, double share) {
  return from + (to - from) * share;
}

// What is no number stays so.
inline double Clamp01(double x) { return x > 1 ? 1 : x < 0 ? 0 : x; }

inline Vector3d TranslationOf(const Matrix4d& m) { return {m[12], m[13], m[14]}; }

inline Vector3d Moved(const Matrix4d& m, const Vector3d& point, double w = 1) {
  const Vector4d moved = m * Vector4d{point[0], point[1], point[2], w};
  return {moved[0], moved[1], moved[2]};
}

// `m`, and then a move by `offset`.
inline Matrix4d Shifted(Matrix4d m, const Vector3d& offset) {
  for (int i = 0; i < 3; ++i) m[12 + i] += offset[i];
  return m;
}

// The values between two bounds.
template <class T>
struct Between {
  T min{}, max{};

  T At(double share) const { return Mix(min, max, share); }
};

}  // namespace zadaradud::particle_maths
