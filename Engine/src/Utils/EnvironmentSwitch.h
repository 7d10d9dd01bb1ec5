#pragma once

#include <cstdlib>
#include <string_view>

namespace zadaradud {

// For what is on unless its environment variable says exactly "0". Read once; keep the answer.
inline bool SwitchedOnByEnvironment(const char* variable) {
  const char* const value = std::getenv(variable);
  return !value || std::string_view(value) != "0";
}

}  // namespace zadaradud
