#pragma once

#include <cstdint>
#include <string>

namespace zadaradud {

// Where a scene failed on its way to the screen.
enum class SceneFailureStage : std::uint8_t {
  None = 0,
  Unsupported = 1,  // the renderer cannot draw such a scene
  Prepare = 2,
  Compile = 3,
  Frame = 4,
  Surface = 5,
};

constexpr const char* InWords(SceneFailureStage stage) {
  switch (stage) {
    case SceneFailureStage::Unsupported:
      return "unsupported";
    case SceneFailureStage::Prepare:
      return "prepare";
    case SceneFailureStage::Compile:
      return "compile";
    case SceneFailureStage::Frame:
      return "frame";
    case SceneFailureStage::Surface:
      return "surface";
    case SceneFailureStage::None:
      break;
  }
  return "";
}

// Whether a scene can be drawn, in words for the person who chose it. The host reads it while the scene plays.
struct SceneBackendSelection {
  bool decided = false;
  SceneFailureStage failureStage = SceneFailureStage::None;
  std::string reason;  // empty for a scene that is drawn
};

}  // namespace zadaradud
