// For tests that are written as scripts; Library/TestHarness.js says how.
#pragma once

#include <algorithm>
#include <filesystem>
#include <string>

#include "Utils/Testing.h"

namespace zadaradud::testing {

inline const std::filesystem::path kScriptLibraryFolder =
    std::filesystem::path(ZORVANE_TESTS).parent_path() / "Engine/src/Scripting/Engine/Library";

// The script that runs the tests. Its report is an error of "update" that begins with "tests ".
inline std::string WithHarness(const std::string& tests) {
  const std::string harness = ReadFile(kScriptLibraryFolder / "TestHarness.js");
  return "const HARNESS_LINES = " + std::to_string(std::ranges::count(harness, '\n')) + ";" + harness + tests;
}

}  // namespace zadaradud::testing
