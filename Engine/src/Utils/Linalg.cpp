#include "Utils/Linalg.h"

#include <algorithm>
#include <cstring>
#include <numbers>
#include <utility>

namespace zadaradud::linalg {
namespace {

// The 2 x 2 minors of the upper two and of the lower two rows, from which determinant and adjugate follow.
struct Minors {
  double s[6], c[6];

  explicit Minors(const Matrix4d& m)
      : s{m(0, 0) * m(1, 1) - m(1, 0) * m(0, 1), m(0, 0) * m(1, 2) - m(1, 0) * m(0, 2),
          m(0, 0) * m(1, 3) - m(1, 0) * m(0, 3), m(0, 1) * m(1, 2) - m(1, 1) * m(0, 2),
          m(0, 1) * m(1, 3) - m(1, 1) * m(0, 3), m(0, 2) * m(1, 3) - m(1, 2) * m(0, 3)},
        c{m(2, 0) * m(3, 1) - m(3, 0) * m(2, 1), m(2, 0) * m(3, 2) - m(3, 0) * m(2, 2),
          m(2, 0) * m(3, 3) - m(3, 0) * m(2, 3), m(2, 1) * m(3, 2) - m(3, 1) * m(2, 2),
          m(2, 1) * m(3, 3) - m(3, 1) * m(2, 3), m(2, 2) * m(3, 3) - m(3, 2) * m(2, 3)} {}

  double Determinant() const {
    return s[0] * c[5] - s[1] * c[4] + s[2] * c[3] + s[3] * c[2] - s[4] * c[1] + s[5] * c[0];
  }
};

// Nearly every matrix that places something has the last row 0, 0, 0, 1.
bool IsAffine(const Matrix4d& m) { return m(3, 0) == 0 && m(3, 1) == 0 && m(3, 2) == 0 && m(3, 3) == 1; }

// A column of a 4 x 4 matrix. The processor takes half of it at a time, which is twice as fast as number by number,
// also for whoever reads the result next.
struct Column {
  using Half = double __attribute__((vector_size(16)));
  Half upper, lower;

  Column operator*(const Column& o) const { return {upper * o.upper, lower * o.lower}; }
  Column operator*(double s) const { return {upper * s, lower * s}; }
  Column operator+(const Column& o) const { return {upper + o.upper, lower + o.lower}; }
  Column operator-(const Column& o) const { return {upper - o.upper, lower - o.lower}; }
};

Column ColumnOf(const Matrix4d& m, int c) {
  Column column;
  std::memcpy(&column, m.data + 4 * c, sizeof column);
  return column;
}

Matrix4d MatrixOf(const Column& x, const Column& y, const Column& z, const Column& w) {
  Matrix4d m;
  std::memcpy(m.data, &x, sizeof x);
  std::memcpy(m.data + 4, &y, sizeof y);
  std::memcpy(m.data + 8, &z, sizeof z);
  std::memcpy(m.data + 12, &w, sizeof w);
  return m;
}

// The columns of the inverse are the cross products of the rows.
Matrix4d AffineInverse(const Matrix4d& m) {
  const auto row = [&m](int r, int x, int y, int z) { return Column{{m(r, x), m(r, y)}, {m(r, z), 0}}; };
  const auto cross = [&row](int a, int b) {
    return row(a, 1, 2, 0) * row(b, 2, 0, 1) - row(a, 2, 0, 1) * row(b, 1, 2, 0);
  };
  const Column x = cross(1, 2), y = cross(2, 0), z = cross(0, 1);
  const Column origin = x * m(0, 3) + y * m(1, 3) + z * m(2, 3);
  const double scale = 1 / (m(0, 0) * x.upper[0] + m(0, 1) * x.upper[1] + m(0, 2) * x.lower[0]);
  return MatrixOf(x * scale, y * scale, z * scale, Column{{0, 0}, {0, 1}} - origin * scale);
}

// Kept apart, so that the short way stays short.
[[gnu::noinline]] Matrix4d GeneralInverse(const Matrix4d& m) {
  const Minors n(m);
  const double *s = n.s, *c = n.c;
  Matrix4d a;
  a(0, 0) = m(1, 1) * c[5] - m(1, 2) * c[4] + m(1, 3) * c[3];
  a(0, 1) = -m(0, 1) * c[5] + m(0, 2) * c[4] - m(0, 3) * c[3];
  a(0, 2) = m(3, 1) * s[5] - m(3, 2) * s[4] + m(3, 3) * s[3];
  a(0, 3) = -m(2, 1) * s[5] + m(2, 2) * s[4] - m(2, 3) * s[3];
  a(1, 0) = -m(1, 0) * c[5] + m(1, 2) * c[2] - m(1, 3) * c[1];
  a(1, 1) = m(0, 0) * c[5] - m(0, 2) * c[2] + m(0, 3) * c[1];
  a(1, 2) = -m(3, 0) * s[5] + m(3, 2) * s[2] - m(3, 3) * s[1];
  a(1, 3) = m(2, 0) * s[5] - m(2, 2) * s[2] + m(2, 3) * s[1];
  a(2, 0) = m(1, 0) * c[4] - m(1, 1) * c[2] + m(1, 3) * c[0];
  a(2, 1) = -m(0, 0) * c[4] + m(0, 1) * c[2] - m(0, 3) * c[0];
  a(2, 2) = m(3, 0) * s[4] - m(3, 1) * s[2] + m(3, 3) * s[0];
  a(2, 3) = -m(2, 0) * s[4] + m(2, 1) * s[2] - m(2, 3) * s[0];
  a(3, 0) = -m(1, 0) * c[3] + m(1, 1) * c[1] - m(1, 2) * c[0];
  a(3, 1) = m(0, 0) * c[3] - m(0, 1) * c[1] + m(0, 2) * c[0];
  a(3, 2) = -m(3, 0) * s[3] + m(3, 1) * s[1] - m(3, 2) * s[0];
  a(3, 3) = m(2, 0) * s[3] - m(2, 1) * s[1] + m(2, 2) * s[0];
  return a * (1.0 / n.Determinant());
}

}  // namespace

Matrix4d operator*(const Matrix4d& a, const Matrix4d& b) {
  const Column x = ColumnOf(a, 0), y = ColumnOf(a, 1), z = ColumnOf(a, 2), w = ColumnOf(a, 3);
  const auto column = [&](int c) { return x * b(0, c) + y * b(1, c) + z * b(2, c) + w * b(3, c); };
  return MatrixOf(column(0), column(1), column(2), column(3));
}

double Determinant(const Matrix3d& m) { return Dot(m.Column(0), Cross(m.Column(1), m.Column(2))); }

double Determinant(const Matrix4d& m) { return Minors(m).Determinant(); }

Matrix3d Inverse(const Matrix3d& m) {
  const Vector3d a = m.Column(0), b = m.Column(1), c = m.Column(2);
  const Vector3d rows[3] = {Cross(b, c), Cross(c, a), Cross(a, b)};
  const double scale = 1.0 / Dot(a, rows[0]);
  Matrix3d inverse;
  for (int r = 0; r < 3; ++r)
    for (int col = 0; col < 3; ++col) inverse(r, col) = rows[r][col] * scale;
  return inverse;
}

Matrix4d Inverse(const Matrix4d& m) { return IsAffine(m) ? AffineInverse(m) : GeneralInverse(m); }

std::optional<Matrix4d> InverseIfInvertible(const Matrix4d& m) {
  // Gauss-Jordan with full pivoting: the pivots tell how close to singular the matrix is.
  Matrix4d a = m, inverse = Matrix4d::Identity();
  int columns[4] = {0, 1, 2, 3};
  double largest = 0, smallest = 0;
  for (int step = 0; step < 4; ++step) {
    int row = step, col = step;
    for (int r = step; r < 4; ++r)
      for (int c = step; c < 4; ++c)
        if (std::abs(a(r, c)) > std::abs(a(row, col))) row = r, col = c;
    const double pivot = std::abs(a(row, col));
    largest = std::max(largest, pivot);
    smallest = step == 0 ? pivot : std::min(smallest, pivot);
    if (!std::isfinite(pivot) || pivot == 0) return std::nullopt;
    for (int c = 0; c < 4; ++c) {
      std::swap(a(row, c), a(step, c));
      std::swap(inverse(row, c), inverse(step, c));
    }
    for (int r = 0; r < 4; ++r) std::swap(a(r, col), a(r, step));
    std::swap(columns[col], columns[step]);
    const double scale = 1.0 / a(step, step);
    for (int c = 0; c < 4; ++c) a(step, c) *= scale, inverse(step, c) *= scale;
    for (int r = 0; r < 4; ++r) {
      if (r == step) continue;
      const double factor = a(r, step);
      for (int c = 0; c < 4; ++c) a(r, c) -= factor * a(step, c), inverse(r, c) -= factor * inverse(step, c);
    }
  }
  constexpr double threshold = 0x1p-50;
  if (!(smallest > threshold * largest)) return std::nullopt;
  Matrix4d result;
  for (int r = 0; r < 4; ++r)
    for (int c = 0; c < 4; ++c) result(columns[r], c) = inverse(r, c);
  return result;
}

Vector3d EulerAngles(const Matrix3d& m, int a0, int a1, int) {
  const bool odd = (a0 + 1) % 3 != a1;
  const int i = a0, j = (a0 + 1 + odd) % 3, k = (a0 + 2 - odd) % 3;
  Vector3d e;
  e[0] = std::atan2(m(j, k), m(k, k));
  const double c2 = std::hypot(m(i, i), m(i, j));
  if (odd ? e[0] < 0 : e[0] > 0) {
    e[0] += e[0] > 0 ? -std::numbers::pi : std::numbers::pi;
    e[1] = std::atan2(-m(i, k), -c2);
  } else {
    e[1] = std::atan2(-m(i, k), c2);
  }
  const double s1 = std::sin(e[0]), c1 = std::cos(e[0]);
  e[2] = std::atan2(s1 * m(k, i) - c1 * m(j, i), c1 * m(j, j) - s1 * m(k, j));
  return odd ? e : -e;
}

Matrix4d Translation(const Vector3d& t) {
  Matrix4d m = Matrix4d::Identity();
  m.SetColumn(3, {t[0], t[1], t[2], 1});
  return m;
}

Matrix3d Linear(const Matrix4d& m) {
  Matrix3d linear;
  for (int r = 0; r < 3; ++r)
    for (int c = 0; c < 3; ++c) linear(r, c) = m(r, c);
  return linear;
}

}  // namespace zadaradud::linalg
