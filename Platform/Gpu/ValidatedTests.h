// Included by one file of a test program that draws: every complaint of the validation layer fails the running test.
#pragma once
#include <gtest/gtest.h>

#include "Platform/Gpu/Debug.h"

namespace gpu {

class ValidationListener : public testing::EmptyTestEventListener {
  void OnTestEnd(const testing::TestInfo&) override { report(); }
  void OnTestSuiteEnd(const testing::TestSuite&) override { report(); }
  static void report() {
    for (const std::string& message : takeValidationMessages()) ADD_FAILURE() << message;
  }
};

[[maybe_unused]] static const bool everyTestIsValidated = [] {
  validate();
  testing::UnitTest::GetInstance()->listeners().Append(new ValidationListener);
  return true;
}();

}  // namespace gpu
