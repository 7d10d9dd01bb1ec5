#pragma once

#include <cstdint>
#include <string>

#include "Utils/Linalg.h"

namespace zadaradud {

// What every script call sees of the world. The runtime context owns it and keeps it current.
struct ScriptHostContext {
  Vector2f canvasSize;
  Vector2f screenResolution;
  Vector2f cursorPosition{0.5f, 0.5f};  // in the unit square, from the top
  Vector3f cursorWorldPosition;         // in scene units
  double frameTime = 0;                 // seconds
  double runTime = 0;
  bool inWindow = false;
  std::int32_t eventButton = 0;      // of the cursor event being dispatched
  std::uint32_t buttonsDown = 0;     // bit n is button n
  std::uint32_t buttonsPressed = 0;  // since the last frame
  std::uint32_t buttonsReleased = 0;
  std::string language = "en-us";
};

}  // namespace zadaradud
