// How a plain function reports a failure: it returns 1, and its thread keeps the reason until its next call.
#pragma once

#include <exception>
#include <string>
#include <string_view>

#include "zorvane.h"

namespace zadaradud::api {

inline constexpr std::string_view kNoHandle = "the scene host handle is NULL";
inline constexpr std::string_view kNotInitialised = "the scene host is not initialised";
inline constexpr std::string_view kInternalFailure = "the scene host failed internally";

void ClearLastError() noexcept;
// Always 1, so that a function can return it.
int Fail(std::string_view text, std::string_view detail = {}) noexcept;

// Runs the body of a plain function, past which no exception may go.
template <class Body>
int Report(Body&& body) noexcept {
  ClearLastError();
  try {
    return body();
  } catch (const std::exception& exception) {
    return Fail("the scene host failed internally: ", exception.what());
  } catch (...) {
    return Fail(kInternalFailure);
  }
}

// The same for a function that needs a wallpaper.
template <class Body>
int ReportFor(const tev_scene_zadaradud* scene, Body&& body) noexcept {
  return Report([&] { return scene ? body() : Fail(kNoHandle); });
}

// The result of an operation that only a running wallpaper hears.
inline int Heard(bool posted) { return posted ? 0 : Fail(kNotInitialised); }

inline std::string TextOrEmpty(const char* text) { return text ? text : ""; }
inline bool IsEmpty(const char* text) { return !text || !*text; }

}  // namespace zadaradud::api
