#pragma once

#include "Utils/Linalg.h"

namespace zadaradud {

// The wind and the gravity of a scene. The runtime context keeps it current; the bones of all puppets read it.
struct SceneForceState {
  bool windEnabled = false;
  Vector3f windDirection{0.70710677f, 0.70710677f, 0};
  float windStrength = 1;
  Vector3f gravityDirection{0, -1, 0};
  float gravityStrength = 1;
  float windSpan = 0;  // the length that gusts are measured by
};

}  // namespace zadaradud
