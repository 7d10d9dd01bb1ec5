#pragma once

#include <cmath>
#include <cstddef>
#include <optional>

// The engine's vectors and matrices: plain values of fixed size, stored column by column.
// A point is a column vector, so a matrix transforms it as m * p, and a translation sits in the last column.
namespace zadaradud::linalg {

template <typename T, int Rows, int Cols>
struct Matrix {
  T data[Rows * Cols] = {};

  static constexpr Matrix Identity() requires(Rows == Cols) {
    Matrix m;
    for (int i = 0; i < Rows; ++i) m(i, i) = T(1);
    return m;
  }

  constexpr T& operator()(int row, int col) { return data[col * Rows + row]; }
  constexpr const T& operator()(int row, int col) const { return data[col * Rows + row]; }
  constexpr T& operator[](std::size_t i) { return data[i]; }
  constexpr const T& operator[](std::size_t i) const { return data[i]; }

  constexpr T x() const { return data[0]; }
  constexpr T y() const { return data[1]; }
  constexpr T z() const { return data[2]; }
  constexpr T w() const { return data[3]; }

  constexpr Matrix<T, Rows, 1> Column(int col) const {
    Matrix<T, Rows, 1> c;
    for (int r = 0; r < Rows; ++r) c[r] = (*this)(r, col);
    return c;
  }
  constexpr void SetColumn(int col, const Matrix<T, Rows, 1>& c) {
    for (int r = 0; r < Rows; ++r) (*this)(r, col) = c[r];
  }

  template <typename U>
  constexpr Matrix<U, Rows, Cols> Cast() const {
    Matrix<U, Rows, Cols> m;
    for (int i = 0; i < Rows * Cols; ++i) m[i] = static_cast<U>(data[i]);
    return m;
  }

  // Exact, element by element; IsApprox is the comparison with a tolerance.
  friend constexpr bool operator==(const Matrix&, const Matrix&) = default;

  constexpr Matrix& operator+=(const Matrix& o) {
    for (int i = 0; i < Rows * Cols; ++i) data[i] += o.data[i];
    return *this;
  }
  constexpr Matrix& operator-=(const Matrix& o) {
    for (int i = 0; i < Rows * Cols; ++i) data[i] -= o.data[i];
    return *this;
  }
  constexpr Matrix& operator*=(T s) {
    for (T& v : data) v *= s;
    return *this;
  }
  friend constexpr Matrix operator+(Matrix a, const Matrix& b) { return a += b; }
  friend constexpr Matrix operator-(Matrix a, const Matrix& b) { return a -= b; }
  friend constexpr Matrix operator*(Matrix a, T s) { return a *= s; }
  friend constexpr Matrix operator*(T s, Matrix a) { return a *= s; }
  constexpr Matrix operator-() const { return *this * T(-1); }
};

template <typename T, int Rows, int Inner, int Cols>
constexpr Matrix<T, Rows, Cols> operator*(const Matrix<T, Rows, Inner>& a, const Matrix<T, Inner, Cols>& b) {
  Matrix<T, Rows, Cols> m;
  for (int c = 0; c < Cols; ++c)
    for (int k = 0; k < Inner; ++k)
      for (int r = 0; r < Rows; ++r) m(r, c) += a(r, k) * b(k, c);
  return m;
}

template <typename T, int N>
constexpr T Dot(const Matrix<T, N, 1>& a, const Matrix<T, N, 1>& b) {
  T sum = 0;
  for (int i = 0; i < N; ++i) sum += a[i] * b[i];
  return sum;
}

template <typename T>
constexpr Matrix<T, 3, 1> Cross(const Matrix<T, 3, 1>& a, const Matrix<T, 3, 1>& b) {
  return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}

template <typename T, int Rows, int Cols>
constexpr T SquaredNorm(const Matrix<T, Rows, Cols>& m) {
  T sum = 0;
  for (T v : m.data) sum += v * v;
  return sum;
}

template <typename T, int Rows, int Cols>
T Norm(const Matrix<T, Rows, Cols>& m) {
  return std::sqrt(SquaredNorm(m));
}

// A vector without length stays as it is.
template <typename T, int N>
Matrix<T, N, 1> Normalized(const Matrix<T, N, 1>& v) {
  const T length = Norm(v);
  return length > 0 ? v * (T(1) / length) : v;
}

template <typename T, int Rows, int Cols>
bool AllFinite(const Matrix<T, Rows, Cols>& m) {
  for (T v : m.data)
    if (!std::isfinite(v)) return false;
  return true;
}

// Whether the difference is small beside the smaller of the two: |a - b|^2 <= precision^2 * min(|a|^2, |b|^2).
template <typename T, int Rows, int Cols>
bool IsApprox(const Matrix<T, Rows, Cols>& a, const Matrix<T, Rows, Cols>& b, T precision) {
  const T na = SquaredNorm(a), nb = SquaredNorm(b);
  return SquaredNorm(a - b) <= precision * precision * (nb < na ? nb : na);
}

template <typename T, int N>
constexpr Matrix<T, N, N> Transposed(const Matrix<T, N, N>& m) {
  Matrix<T, N, N> t;
  for (int r = 0; r < N; ++r)
    for (int c = 0; c < N; ++c) t(c, r) = m(r, c);
  return t;
}

}  // namespace zadaradud::linalg

namespace zadaradud {

using Vector2f = linalg::Matrix<float, 2, 1>;
using Vector3f = linalg::Matrix<float, 3, 1>;
using Vector4f = linalg::Matrix<float, 4, 1>;
using Vector2d = linalg::Matrix<double, 2, 1>;
using Vector3d = linalg::Matrix<double, 3, 1>;
using Vector4d = linalg::Matrix<double, 4, 1>;
using Vector2i = linalg::Matrix<int, 2, 1>;
using Vector3i = linalg::Matrix<int, 3, 1>;
using Vector4i = linalg::Matrix<int, 4, 1>;
using Matrix3f = linalg::Matrix<float, 3, 3>;
using Matrix4f = linalg::Matrix<float, 4, 4>;
using Matrix3d = linalg::Matrix<double, 3, 3>;
using Matrix4d = linalg::Matrix<double, 4, 4>;

namespace linalg {

Matrix4d operator*(const Matrix4d& a, const Matrix4d& b);

double Determinant(const Matrix3d& m);
double Determinant(const Matrix4d& m);

// Without a test: a singular matrix yields values that are not finite.
Matrix3d Inverse(const Matrix3d& m);
Matrix4d Inverse(const Matrix4d& m);

// Nothing for a matrix that cannot be inverted with meaning: its smallest pivot is next to nothing beside its largest.
std::optional<Matrix4d> InverseIfInvertible(const Matrix4d& m);

// The angles by which turns about the axes a0, a1 and a2 (0 is X), in this order, compose to the rotation m.
// EulerAngles(m, 2, 1, 0) gives {z, y, x} with m = Rz(z) * Ry(y) * Rx(x), and z between 0 and pi.
Vector3d EulerAngles(const Matrix3d& m, int a0, int a1, int a2);

Matrix4d Translation(const Vector3d& t);

// The upper left 3 x 3 block: turn and scale without the translation.
Matrix3d Linear(const Matrix4d& m);

}  // namespace linalg
}  // namespace zadaradud
