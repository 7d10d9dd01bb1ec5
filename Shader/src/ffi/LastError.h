// Why the last compile of each thread failed.
#pragma once

#include <string>

namespace xlat::ffi {

// A text that C can read: without the NULs inside it.
std::string c_string(std::string text);

constexpr const char* kNoError = "no shader error";

void set_last_error(std::string text) noexcept;
// Valid until the next call of `set_last_error` on this thread.
const char* last_error() noexcept;

}  // namespace xlat::ffi
