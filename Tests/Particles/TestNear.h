#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "Scene/Particle/Particle.h"

namespace zadaradud::testing {

template <class T>
::testing::AssertionResult Near(const linalg::Matrix<T, 3, 1>& got, const Vector3d& wanted, double slack = 1e-4) {
  if (linalg::Norm(got.template Cast<double>() - wanted) <= slack * std::max(1.0, linalg::Norm(wanted)))
    return ::testing::AssertionSuccess();
  return ::testing::AssertionFailure() << "(" << got[0] << ", " << got[1] << ", " << got[2] << ") instead of ("
                                       << wanted[0] << ", " << wanted[1] << ", " << wanted[2] << ")";
}

inline void ExpectAlike(const Particle& got, const Particle& wanted) {
  EXPECT_TRUE(Near(got.position, wanted.position.Cast<double>())) << "position";
  EXPECT_TRUE(Near(got.velocity, wanted.velocity.Cast<double>())) << "velocity";
  EXPECT_TRUE(Near(got.color, wanted.color.Cast<double>())) << "colour";
  EXPECT_TRUE(Near(got.rotation, wanted.rotation.Cast<double>())) << "rotation";
  EXPECT_TRUE(Near(got.angularVelocity, wanted.angularVelocity.Cast<double>())) << "spin";
  EXPECT_NEAR(got.alpha, wanted.alpha, 1e-4);
  EXPECT_NEAR(got.size, wanted.size, 1e-4);
  EXPECT_NEAR(got.lifetime, wanted.lifetime, 1e-4);
  EXPECT_NEAR(got.initLifetime, wanted.initLifetime, 1e-4);
}

}  // namespace zadaradud::testing
