#include "Utils/Linalg.h"

#include <gtest/gtest.h>

#include <eigen3/Eigen/Geometry>
#include <numbers>
#include <random>

namespace zadaradud::linalg {
namespace {

constexpr double pi = std::numbers::pi;

template <int N>
Matrix<double, N, N> Random(std::mt19937& engine) {
  std::uniform_real_distribution<double> number(-3, 3);
  Matrix<double, N, N> m;
  for (double& v : m.data) v = number(engine);
  return m;
}

template <int N>
auto InEigen(const Matrix<double, N, N>& m) {
  return Eigen::Map<const Eigen::Matrix<double, N, N>>(m.data);
}

TEST(Linalg, AgreesWithEigenOnProductsInversesAndDeterminants) {
  std::mt19937 engine(7);
  for (int i = 0; i < 1000; ++i) {
    const Matrix4d a = Random<4>(engine), b = Random<4>(engine);
    const Matrix3d c = Random<3>(engine);
    EXPECT_TRUE(InEigen(a * b).isApprox(InEigen(a) * InEigen(b)));
    EXPECT_NEAR(Determinant(a), InEigen(a).determinant(), 1e-9);
    EXPECT_NEAR(Determinant(c), InEigen(c).determinant(), 1e-10);
    EXPECT_TRUE(InEigen(Inverse(a)).isApprox(InEigen(a).inverse(), 1e-7));
    EXPECT_TRUE(InEigen(Inverse(c)).isApprox(InEigen(c).inverse(), 1e-7));
    Matrix4d place = a;
    place(3, 0) = place(3, 1) = place(3, 2) = 0, place(3, 3) = 1;
    EXPECT_TRUE(InEigen(Inverse(place)).isApprox(InEigen(place).inverse(), 1e-7));
    const std::optional<Matrix4d> tested = InverseIfInvertible(a);
    ASSERT_TRUE(tested);
    EXPECT_TRUE(InEigen(*tested).isApprox(InEigen(a).inverse(), 1e-7));
  }
}

TEST(Linalg, RefusesToInvertWhatHasNoInverse) {
  Matrix4d flat = Matrix4d::Identity();
  flat(2, 2) = 0;
  EXPECT_FALSE(InverseIfInvertible(flat));
  EXPECT_FALSE(AllFinite(Inverse(flat)));

  flat(2, 2) = 0x1p-51;
  EXPECT_FALSE(InverseIfInvertible(flat));
  flat(2, 2) = 0x1p-49;
  EXPECT_TRUE(InverseIfInvertible(flat));

  flat(2, 2) = std::numeric_limits<double>::quiet_NaN();
  EXPECT_FALSE(InverseIfInvertible(flat));
}

TEST(Linalg, EulerAnglesComposeToTheSameRotation) {
  const auto rotation = [](double z, double y, double x) {
    const Eigen::Matrix3d r =
        (Eigen::AngleAxisd(z, Eigen::Vector3d::UnitZ()) * Eigen::AngleAxisd(y, Eigen::Vector3d::UnitY()) *
         Eigen::AngleAxisd(x, Eigen::Vector3d::UnitX()))
            .toRotationMatrix();
    Matrix3d m;
    Eigen::Map<Eigen::Matrix3d>(m.data) = r;
    return m;
  };
  std::mt19937 engine(11);
  std::uniform_real_distribution<double> angle(-pi, pi);
  for (int i = 0; i < 1000; ++i) {
    const Matrix3d m = rotation(angle(engine), angle(engine), angle(engine));
    const Vector3d e = EulerAngles(m, 2, 1, 0);
    EXPECT_GE(e[0], 0);
    EXPECT_LE(e[0], pi);
    EXPECT_TRUE(IsApprox(rotation(e[0], e[1], e[2]), m, 1e-9));
  }
  const Vector3d e = EulerAngles(rotation(-pi / 6, 0, 0), 2, 1, 0);
  EXPECT_NEAR(e[0], pi * 5 / 6, 1e-12);
  EXPECT_NEAR(std::abs(e[1]), pi, 1e-12);
  EXPECT_NEAR(std::abs(e[2]), pi, 1e-12);
}

}  // namespace
}  // namespace zadaradud::linalg
