// Included by one file of a test program that draws: every complaint of the validation layer fails the running test.
#pragma once
#include <dlfcn.h>
#include <gtest/gtest.h>

#include "Platform/Gpu/Debug.h"

namespace gpu {

class ValidationListener : public testing::EmptyTestEventListener {
  void OnTestEnd(const testing::TestInfo&) override { report(); }
  void OnTestSuiteEnd(const testing::TestSuite&) override { report(); }
  // Newer layers take some of their own things away as soon as main() is over.
  void OnTestProgramEnd(const testing::UnitTest&) override { awaitAllWork(); }
  static void report() {
    for (const std::string& message : takeValidationMessages()) ADD_FAILURE() << message;
  }
};

[[maybe_unused]] static const bool everyTestIsValidated = [] {
  // Sanitizers can tell the faults of drivers from ours only while the libraries stay loaded.
  for (const char* library : {"libVkLayer_khronos_validation.so", "libvulkan_lvp.so"})
    dlopen(library, RTLD_LAZY | RTLD_NODELETE);
  validate();
  testing::UnitTest::GetInstance()->listeners().Append(new ValidationListener);
  return true;
}();

}  // namespace gpu

extern "C" {
inline __attribute__((used)) const char* __lsan_default_suppressions() {
  return "leak:libVkLayer_khronos_validation.so\nleak:libvulkan_lvp.so\nleak:libdbus-1.so\n";
}
inline __attribute__((used)) const char* __tsan_default_suppressions() {
  return "called_from_lib:libVkLayer_khronos_validation.so\ncalled_from_lib:libvulkan_lvp.so\n"
         "race:libVkLayer_khronos_validation.so\nrace:libvulkan_lvp.so\nrace:libLLVM\n"
         "called_from_lib:libxcb.so\nmutex:libX11.so\ndeadlock:libX11.so\nrace:_dl_close_worker\n";
}
}
