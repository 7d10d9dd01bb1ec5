#pragma once

#include "Utils/Linalg.h"

namespace zadaradud {

// The gravity and the wind of a scene, as the ropes of its puppets feel them. The runtime context writes it and the
// puppets read it, all on the render thread.
struct SceneForceState {
  bool windEnabled = false;
  Vector3f windDirection{0.70710677f, 0.70710677f, 0};
  float windStrength = 1;
  Vector3f gravityDirection{0, -1, 0};
  float gravityStrength = 1;
  float windSpan = 0;  // the scene's width; 0 for a scene in perspective, which has no wind

  Vector3f Gravity() const { return gravityDirection * gravityStrength; }
  // Gusts come and go, about ten across the scene, and never blow backwards. x in scene units, t in seconds.
  Vector3f WindAt(float x, float t) const;
};

}  // namespace zadaradud
